#pragma once

#include <QDeadlineTimer>
#include <QTest>
#include <QTimer>

// Waits for what will come, on a busy machine too. Where all is well that costs nothing: events are served as they
// come, as in the program, and not every 10 ms as by QTest::qWaitFor(), which made what was measured look slow.
bool waitFor(const auto &condition) {
    const QDeadlineTimer limit(60'000);
    QTimer look; // for what no event tells of
    look.start(10);
    while (!condition()) {
        if (limit.hasExpired()) return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    return true;
}
