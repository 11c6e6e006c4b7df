/*
 * Ties the services of the booth to the outer QML window. Properties are read from the services at
 * each access and invokables pass commands on to them, so there is no copy here that could grow
 * stale. The signals tell QML when to read again.
 */
#pragma once

#include "cloud/core/account_service.h"
#include "core/locale_service.h"
#include "core/screen_layout_service.h"
#include "core/window_service.h"
#include "shell/exit_sequence.h"
#include "shell/page_stack.h"

// What Main.qml shows and does.
class RootView : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString route READ route NOTIFY changed)
    Q_PROPERTY(bool bare READ isBare NOTIFY changed)
    Q_PROPERTY(bool forGuests READ isForGuests NOTIFY changed)
    Q_PROPERTY(bool frameless READ isFrameless NOTIFY changed)
    Q_PROPERTY(bool portrait READ isPortrait NOTIFY changed)
    Q_PROPERTY(QString storeName READ storeName NOTIFY changed) // empty while nobody is signed in
    Q_PROPERTY(QVariantMap texts READ texts NOTIFY textsChanged)

public:
    // Mostly references, and the view keeps them for its whole life: whoever makes it must let the
    // services outlive it.
    struct Shown {
        Navigator &navigator;
        const RouteTable &routes;
        AppModeHolder &mode;
        ScreenLayoutService &layout;
        LocaleService &locale;
        WindowService &window;
        ExitSequence &exit;
        const AccountService &account;
        // By reference, so a value that is set after the view was made is still seen through it.
        const std::chrono::milliseconds &patience; // then an unused console is the guests' again
        std::function<int()> unsaved;              // photos and videos that would be lost by leaving now
    };
    explicit RootView(const Shown &shown);

    QString route() const { return shown_.navigator.currentRoute(); }
    bool isBare() const; // the page stands alone in the window
    bool isForGuests() const;
    bool isFrameless() const { return shown_.window.isFullScreenOrMaximized(); }
    bool isPortrait() const { return shown_.layout.layout() == ScreenLayout::portrait; }
    QString storeName() const;
    QVariantMap texts() const { return shown_.locale.texts().table(); }

    Q_INVOKABLE void showPages(PageStack *pages);
    Q_INVOKABLE void navigate(const QString &route) { shown_.navigator.replaceRoute(route); }
    Q_INVOKABLE void leaveConsole() { shown_.navigator.enterKioskHome(); }
    Q_INVOKABLE void minimize() { shown_.window.minimize(); }
    Q_INVOKABLE void toggleWindow();
    // Also asked by the patience check in showPages: a number above 0 keeps the console from going
    // back to the guests.
    Q_INVOKABLE int unsaved() const { return shown_.unsaved(); }
    Q_INVOKABLE void exit();

signals:
    // Shared by six properties, so a change in one service makes QML read all six again.
    void changed();
    void textsChanged();
    void exitAsked();
    void dialogOpened();

private:
    RouteTable::Frame frame() const;

    const Shown shown_;
};
