/*
 * Gives tests a booth with its events loaded, its cameras and carousel set up and its navigator at
 * the kiosk's home. A test can then activate an event with start(), build the model of a page and
 * have that page pictured in the sizes of real screens.
 */
#pragma once

#include "guest_screens/start/welcome_model.h"
#include "session/tests/played_session.h"
#include "testing/page.h"
#include "testing/wait.h"

// All that the pages before the first shot need.
struct GuestBooth : testing::Test, PlayedSession {
    // Members are constructed in the order in which they are declared, so these two must stay
    // above the cameras that take them.
    PreviewDisplaySettings display{preferences};
    BrightPreviewStore bright{preferences};
    LiveCameras live{hub, display, bright};
    ScreensaverService carousel{preferences, folder.path()};
    AppModeHolder mode;
    Navigator navigator{mode};

    GuestBooth() {
        async::wait(events.load());
        navigator.setRoutes({"/dashboard", "/template-select", "/session-flow"});
        navigator.enterKioskHome();
    }

    void start(Event wish) {
        auto creating = events.create(wish);
        const Event event = async::wait(std::move(creating));
        async::wait(events.activate(event.id));
    }

    // As it looks on the screens that booths have, as soon as it is ready.
    void savePictures(const QString &page, QObject &model, const QString &name,
                      const std::function<bool(QQuickView &)> &isReady) {
        for (const QSize size : {QSize(1280, 800), QSize(1920, 1080), QSize(1080, 1920)}) {
            QQuickView view;
            // A failed ASSERT leaves this helper but not the test that called it.
            ASSERT_TRUE(page::open(view, page, model, size));
            EXPECT_TRUE(waitFor([&] { return isReady(view); }));
            EXPECT_TRUE(page::savePicture(view, QStringLiteral("%1_%2").arg(name).arg(size.width())));
        }
    }
    static bool showsGuests(QQuickView &view) {
        return view.grabWindow().pixelColor(5, view.height() / 2) != Qt::black;
    }
};
