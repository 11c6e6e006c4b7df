#pragma once

#include "base/problem.h"

#include <functional>
#include <vector>

// Keeps work and updates apart. Each room adds what keeps it busy, and nothing is installed meanwhile; while an update
// is being handed over, no shot, recording or print begins.
class InstallGuard {
public:
    // The key of a text for the operator, or an empty one.
    using Reason = std::function<QString()>;
    void add(Reason reason) { reasons_.push_back(std::move(reason)); }

    QString busyReason() const {
        for (const Reason &reason : reasons_)
            if (const QString key = reason(); !key.isEmpty()) return key;
        return {};
    }

    // False if some work runs. Otherwise none begins until release().
    bool claim() {
        if (isClaimed_ || !busyReason().isEmpty()) return false;
        return isClaimed_ = true;
    }
    void release() { isClaimed_ = false; }

    // Whoever begins a shot, a recording or a print calls it first.
    void refuseWork() const {
        if (isClaimed_) throw Problem("正在准备安装更新，请稍后重试", "update");
    }

private:
    std::vector<Reason> reasons_;
    bool isClaimed_ = false;
};
