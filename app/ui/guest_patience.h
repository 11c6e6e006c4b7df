#pragma once

#include "core/page_handle.h"
#include "ui/press.h"

#include <QCoreApplication>
#include <QTimer>

// Calls `leave` when the guests before a page have gone: nobody has touched the booth for so long, and nobody waits for
// what it is busy with. It rests while another page lies above, and ends with its owner, the page's model.
class GuestPatience : public QTimer {
public:
    GuestPatience(const PageHandle &page, std::chrono::milliseconds patience, QObject &owner,
                  std::function<bool()> isBusy, std::function<void()> leave)
        : QTimer(&owner) {
        setInterval(patience);
        callOnTimeout(&owner, std::move(leave));
        look_.callOnTimeout(this, [this, isBusy] {
            if (isActive() && isBusy()) start();
        });
        look_.start(patience / 100);
        const auto follow = [this, &page] { page.isOnTop() ? start() : stop(); };
        connect(&page, &PageHandle::changed, this, follow);
        follow();
        QCoreApplication::instance()->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *target, QEvent *event) override {
        if (isActive() && target->isWindowType() && pressedPlace(*event)) start();
        return false;
    }

private:
    QTimer look_;
};
