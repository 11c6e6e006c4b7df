/*
 * Joins the changes of five services into one signal, after which QML reads the properties anew;
 * they are worked out from the services and kept nowhere. Commands go the other way, to the
 * navigator, the window and the exit sequence.
 */
#include "shell/root_view.h"

#include "ui/guest_patience.h"

#include <QQuickWindow>

RootView::RootView(const Shown &shown) : shown_(shown) {
    connect(&shown_.navigator, &Navigator::changed, this, &RootView::changed);
    connect(&shown_.mode, &AppModeHolder::changed, this, &RootView::changed);
    connect(&shown_.layout, &ScreenLayoutService::changed, this, &RootView::changed);
    connect(&shown_.window, &WindowService::changed, this, &RootView::changed);
    connect(&shown_.account, &AccountService::changed, this, &RootView::changed);
    connect(&shown_.locale, &LocaleService::changed, this, &RootView::textsChanged);
    connect(&shown_.exit, &ExitSequence::asked, this, &RootView::exitAsked);
}

// Before the first page the route is empty and at() would throw, so the window counts as full.
RouteTable::Frame RootView::frame() const {
    return route().isEmpty() ? RouteTable::FullWindow : shown_.routes.at(route()).page.frame;
}

bool RootView::isBare() const { return shown_.mode.isKiosk() || frame() != RouteTable::Console; }

bool RootView::isForGuests() const { return shown_.routes.isForGuests(route(), shown_.mode); }

// Signed in without a store name shows a general text; signed out stays empty.
QString RootView::storeName() const {
    const QString name = shown_.account.storeName();
    return name.isEmpty() && shown_.account.isSignedIn() ? shown_.locale.text("account_center") : name;
}

void RootView::showPages(PageStack *pages) {
    connect(pages, &PageStack::dialogOpened, this, &RootView::dialogOpened);
    pages->show(shown_.navigator, shown_.routes, shown_.mode);
    // A child's tap on the start page opens the console or puts the window away, and mostly there is no operator.
    const auto isUsed = [this, pages] {
        // In kiosk mode a window that isn't minimized needs nothing, so it counts as used and the
        // action below has only to raise one that was put away.
        if (shown_.mode.isKiosk()) return !shown_.window.isMinimized();
        return pages->hasDialog() || unsaved() > 0 || !pages->window()->isActive(); // it lies behind another program
    };
    new GuestPatience(shown_.patience, *pages, isUsed, [this] {
        if (shown_.mode.isKiosk())
            shown_.window.raise();
        else
            shown_.navigator.enterKioskHome(); // where a page may ask what becomes of its changes
    });
}

void RootView::toggleWindow() {
    async::detach(this, shown_.window.toggleKiosk(), [](const Problem &) {});
}

void RootView::exit() {
    // The exit sequence is handed over as a callback: it starts when the navigator calls it, not
    // here.
    shown_.navigator.askAll([this] { async::detach(this, shown_.exit.run(), [](const Problem &) {}); });
}
