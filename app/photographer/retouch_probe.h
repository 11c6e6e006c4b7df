#pragma once

#include "photographer/settling_files.h"

#include <QByteArray>
#include <memory>

// Proves with one photo that the retouching program gets the booth's photos and brings them back. The photo belongs to
// no event and is never printed, not even when it comes too late.
class RetouchProbe {
public:
    explicit RetouchProbe(SettlingFiles::Pace pace = {}, std::chrono::milliseconds patience = std::chrono::minutes(2))
        : pace_(pace), patience_(patience) {}
    ~RetouchProbe() { cancel(); }

    struct Result {
        QByteArray photo;
        std::chrono::milliseconds time{}; // with the wait until the program had written all of it
    };
    // One at a time. `sent` is called when the program has the photo. Throws with one of the codes below, or
    // with what is wrong with folders or photo.
    QCoro::Task<Result> run(QByteArray photo, QString toRetouch, QString retouched, std::function<void()> sent);
    bool isWaiting() const;
    void cancel();

    static constexpr const char *cancelled = "cancelled";
    static constexpr const char *noAnswer = "no_answer"; // in time

private:
    struct Wait;
    static QCoro::Task<> forEnd(std::shared_ptr<Wait> wait);
    static QCoro::Task<> take(std::shared_ptr<Wait> wait, QString file);

    const SettlingFiles::Pace pace_;
    const std::chrono::milliseconds patience_;
    std::shared_ptr<Wait> wait_;
};
