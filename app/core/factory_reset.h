#pragma once

#include "base/async.h"

// Sets back what the operator has set. Each room adds its own settings. What was made with the booth stays: events and
// photos, templates, printers with their profiles and records, presets, looks, the sign-in.
class FactoryReset {
public:
    // For services that answer whether a change was saved.
    static QCoro::Task<> saved(QCoro::Task<bool> change) {
        const bool isSaved = co_await change;
        if (!isSaved) throw Problem("设置保存失败，请重试");
    }

    void add(std::function<QCoro::Task<>()> setBack) { steps_.push_back(std::move(setBack)); }

    // One that can't be saved doesn't keep the others from being set back; then this throws.
    QCoro::Task<> run() const {
        std::exception_ptr problem;
        for (const auto &step : steps_) {
            try {
                auto setting = step();
                co_await setting;
            } catch (...) {
                problem = std::current_exception();
            }
        }
        if (problem) std::rethrow_exception(problem);
    }

private:
    std::vector<std::function<QCoro::Task<>()>> steps_;
};
