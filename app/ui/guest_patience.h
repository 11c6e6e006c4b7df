#pragma once

#include "core/page_handle.h"
#include "ui/press.h"

#include <QCoreApplication>
#include <QTimer>

// Calls `leave` when the people before the booth have gone: nobody has touched it or its keys for so long, and
// nobody waits for what it is busy with. It ends with its owner.
class GuestPatience : public QTimer {
public:
    GuestPatience(std::chrono::milliseconds patience, QObject &owner, std::function<bool()> isBusy,
                  std::function<void()> leave)
        : QTimer(&owner) {
        setInterval(patience);
        callOnTimeout(&owner, std::move(leave));
        look_.callOnTimeout(this, [this, isBusy] {
            if (isActive() && isBusy()) start();
        });
        look_.start(patience / 100);
        start();
        QCoreApplication::instance()->installEventFilter(this);
    }
    // Before this page. It rests while another one lies above.
    GuestPatience(const PageHandle &page, std::chrono::milliseconds patience, QObject &owner,
                  std::function<bool()> isBusy, std::function<void()> leave)
        : GuestPatience(patience, owner, std::move(isBusy), std::move(leave)) {
        const auto follow = [this, &page] { page.isOnTop() ? start() : stop(); };
        connect(&page, &PageHandle::changed, this, follow);
        follow();
    }

protected:
    bool eventFilter(QObject *target, QEvent *event) override {
        const bool isUse = pressedPlace(*event) || event->type() == QEvent::KeyPress || event->type() == QEvent::Wheel;
        if (isUse && isActive() && target->isWindowType()) start();
        return false;
    }

private:
    QTimer look_;
};
