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

RouteTable::Frame RootView::frame() const {
    return route().isEmpty() ? RouteTable::FullWindow : shown_.routes.at(route()).page.frame;
}

bool RootView::isBare() const { return shown_.mode.isKiosk() || frame() != RouteTable::Console; }

bool RootView::isForGuests() const { return shown_.routes.isForGuests(route(), shown_.mode); }

QString RootView::storeName() const {
    const QString name = shown_.account.storeName();
    return name.isEmpty() && shown_.account.isSignedIn() ? shown_.locale.text("account_center") : name;
}

void RootView::showPages(PageStack *pages) {
    connect(pages, &PageStack::dialogOpened, this, &RootView::dialogOpened);
    pages->show(shown_.navigator, shown_.routes, shown_.mode);
    const auto isUsed = [this, pages] {
        if (shown_.mode.isKiosk()) return !shown_.window.isMinimized();
        return isForGuests() || pages->hasDialog() || unsaved() > 0;
    };
    // An operator who prepares the evening, writes or works in another program has longer.
    const auto isOperators = [this, pages] {
        const QQuickItem *const focus = pages->window()->activeFocusItem();
        const bool isWriting = focus && focus->flags().testFlag(QQuickItem::ItemAcceptsInputMethod);
        const bool isElsewhere = !shown_.mode.isKiosk() && shown_.window.isMinimized();
        return !shown_.navigator.wasGivenToGuests() || isWriting || isElsewhere;
    };
    const auto goBack = [this] { returnToGuests(); };
    const auto isAnybodys = [=] { return isUsed() || isOperators(); };
    new GuestPatience(shown_.patience, *pages, isAnybodys, goBack);
    new GuestPatience(4 * shown_.patience, *pages, isUsed, goBack);
}

// A child's tap on the start page opens the console or puts the window away, and mostly there is no operator.
void RootView::returnToGuests() {
    if (!shown_.mode.isKiosk()) shown_.navigator.enterKioskHome();
    if (shown_.mode.isKiosk()) shown_.window.raise(); // else a page asks what becomes of its changes
}

void RootView::toggleWindow() {
    async::detach(this, shown_.window.toggleKiosk(), [](const Problem &) {});
}

void RootView::exit() {
    shown_.navigator.askAll([this] { async::detach(this, shown_.exit.run(), [](const Problem &) {}); });
}
