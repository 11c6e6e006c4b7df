/*
 * Holds the whole booth as plain members, so their order alone decides what exists when. Core
 * comes first, then the rooms, which receive references to earlier ones, and then the root view,
 * the QML engine and the scene. A room that needs another must be declared below it, or it would
 * take a reference to something not yet built.
 */
#pragma once

#include "shell/application/ai.h"
#include "shell/application/album.h"
#include "shell/application/album_screens.h"
#include "shell/application/console.h"
#include "shell/application/devices.h"
#include "shell/application/event_pages.h"
#include "shell/application/gallery.h"
#include "shell/application/phones.h"
#include "shell/application/photographer.h"
#include "shell/application/support.h"
#include "shell/application/template_screens.h"
#include "shell/application/updates.h"
#include "shell/root_view.h"

#include <QQmlEngine>
#include <QQuickWindow>

// Makes every service once and hands out references. The last member dies first, so everything stands below what it
// uses. Destroy it only after async::finishAll().
class Application {
public:
    // The window is kept as a reference and has to outlive this object.
    Application(const AppPaths &paths, Channels &channels, CaptureDevices &webcams, PtpPorts &usb,
                QQuickWindow &window);

    Core &core() { return core_; }
    // Goes straight to the exit without asking the open pages; a window that is being closed asks
    // them first.
    void requestExit();
    void raise() { core_.windowControl.raise(); }

private:
    QCoro::Task<> start();
    void showRootView();
    void openFirstPage();

    // So many photos and prints are lost if the booth is closed now. What the AI paints counts as one.
    int unsaved() const {
        const bool isPainting = ai_.styles.isRunning() || gallery_.styled.isRunning();
        // The bool adds 0 or 1: with 2 unsaved in the session, 10 imports of which 7 are done, and
        // a painting under way, this is 2 + 10 - 7 + 1 = 6.
        return session_.unsaved() + gallery_.import.total() - gallery_.import.done() + isPainting;
    }

    QQuickWindow &window_;
    Core core_;
    // The rooms, each below those it uses.
    EventsRoom events_{core_};
    AccountRoom account_{core_, events_};
    AiRoom ai_{core_, account_};
    AlbumRoom album_{core_, events_};
    UpdatesRoom updates_{core_, account_};
    PrintingRoom printing_{core_, events_};
    CloudRoom cloud_{core_, account_, events_, printing_};
    TemplateRoom templates_{core_, account_, events_, printing_, cloud_};
    SoundRoom sounds_{core_};
    AlbumScreensRoom albumScreens_{core_, {account_, events_, printing_, cloud_, album_, templates_, sounds_}};
    TemplateScreensRoom templateScreens_{core_, account_, events_, templates_, printing_};
    BeautyRoom beauty_{core_, events_, templates_};
    SupportRoom support_{core_, account_, beauty_};
    PhotographerRoom photographer_{core_, events_, printing_, templates_, beauty_, album_, account_, cloud_};
    EventPagesRoom eventPages_{core_, events_, printing_, templates_, album_, photographer_, albumScreens_};
    PhoneRoom phones_{core_, account_, events_, templates_, cloud_};
    // Has no initialiser here because it needs the constructor's webcams and usb. Its place still
    // counts: below beauty_, which it takes, and above the rooms that take it.
    CamerasRoom cameras_;
    CameraControlRoom cameraControl_{core_, cameras_, beauty_};
    // Gets only the codes of albumScreens_, not the whole room.
    SessionRoom session_{core_,   account_, events_,   templates_,          cameras_, cameraControl_,
                         beauty_, ai_,      printing_, albumScreens_.codes, phones_};
    GalleryRoom gallery_{core_, events_, printing_, templates_, beauty_, ai_, session_};
    WelcomeRoom welcome_{core_, events_, templates_, cameras_, sounds_, session_, phones_};
    DevicesRoom devices_{core_, events_, templates_, cameraControl_, printing_};
    ConsoleRoom console_{core_, {events_, templates_, printing_, cameras_, sounds_, welcome_, phones_, album_}};

    // The last entry is a function, so the number of unsaved items is worked out at each call and
    // not once at the start.
    RootView rootView_{{core_.navigator, core_.routes, core_.mode, core_.screenLayout, core_.locale, core_.window,
                        core_.exit, account_.account, core_.consolePatience, [this] { return unsaved(); }}};
    QQmlEngine engine_;
    // Last, so the scene is destroyed before the engine that runs it and the view it is bound to.
    std::unique_ptr<QQuickItem> root_;
};
