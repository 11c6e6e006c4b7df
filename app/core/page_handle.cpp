/*
 * Watches the navigator for one page and passes on only the moments when that page is covered or
 * uncovered. Repeated work follows this signal.
 */
#include "core/page_handle.h"

PageHandle::PageHandle(Navigator &navigator, const Navigator::Page &page)
    : navigator_(navigator), page_(page), isOnTop_(navigator.isTopmost(page.id)) {
    connect(&navigator_, &Navigator::changed, this, [this] {
        const bool isOnTop = navigator_.isTopmost(page_.id);
        if (std::exchange(isOnTop_, isOnTop) != isOnTop) emit changed();
    });
}

void PageHandle::repeat(QObject &owner, std::chrono::milliseconds pause, std::function<void()> action) const {
    auto *timer = new QTimer(&owner);
    timer->setInterval(pause);
    connect(timer, &QTimer::timeout, &owner, action);
    const auto follow = [this, timer, action] {
        if (!isOnTop_) return timer->stop();
        timer->start();
        action();
    };
    // The timer is the context here, so the connection ends when the owner deletes it.
    connect(this, &PageHandle::changed, timer, follow);
    follow();
}
