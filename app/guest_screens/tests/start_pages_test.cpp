/*
 * Plays the way from the welcome page to the template choice and on to the session, with real
 * models, a real navigator and cameras that the tests plug in and out. A test first brings the
 * navigator to the selection, by a tap on the welcome page or by openRoute(), and then builds the
 * model from the arguments that this page was opened with. Clicks and drags go through the QML
 * page, and their outcome is read from the model and the navigator. Loading, scrolling and camera
 * searches take time, so their results are waited for.
 */
#include "guest_booth.h"

#include "guest_screens/start/template_selection_model.h"
#include "platform/app_paths/app_paths.h"
#include "testing/wait.h"

using namespace std::chrono_literals;

namespace {

struct StartPages : GuestBooth {
    SoundService sounds{AppPaths::shipped("assets/sounds"), config};

    // Reads the arguments of the page on top, so the navigator must have reached the selection
    // before this is called.
    std::unique_ptr<TemplateSelectionModel> selection() {
        return std::make_unique<TemplateSelectionModel>(templates, live, camera, sounds, navigator,
                                                        navigator.pages().last().arguments);
    }
};

// Differs from the played camera just in its id and in the one device it lists, so both can be in
// the registry side by side.
struct TetheredCamera : PlayedCamera {
    QString id() const override { return "iccptp"; }
    QCoro::Task<CameraList> listDevices() override { co_return CameraList{{.id = "iccptp:1", .name = "EOS"}}; }
};

} // namespace

TEST_F(StartPages, AGuestChoosesOneOfTheEventsTemplates) {
    Event wedding;
    // The order here doesn't count, and "gone" matches no template. The row shows tpl-001 to
    // tpl-004 in turn, which puts the active tpl-003 at index 2.
    wedding.templateIds = {"tpl-004", "tpl-001", "tpl-002", "tpl-003", "gone"};
    wedding.activeTemplateId = "tpl-003";
    start(wedding);
    WelcomeModel welcome(events, today, carousel, live, camera, navigator);
    welcome.start();
    welcome.start(); // a second tap
    // Home and the selection: the second tap must not open another page.
    ASSERT_EQ(navigator.pages().size(), 2);

    const auto model = selection();
    ASSERT_TRUE(waitFor([&] { return model->isLoaded(); }));
    savePictures("GuestScreens/start/TemplateSelectionPage", *model, "template_select", showsGuests);
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/start/TemplateSelectionPage", *model));
    EXPECT_EQ(model->templates().size(), 4);
    EXPECT_EQ(model->selected(), 2);
    ASSERT_TRUE(page::click(view, "template-tpl-002"));
    EXPECT_EQ(model->selected(), 1);
    ASSERT_TRUE(page::click(view, "nextTemplate"));
    ASSERT_TRUE(page::click(view, "nextTemplate"));
    // From index 1 the first two clicks lead to 3, the last one, and this third click must stay
    // there.
    ASSERT_TRUE(page::click(view, "nextTemplate"));
    EXPECT_EQ(model->selected(), 3);
    // A drag ends on the nearest one, and chooses it.
    const QPoint from(900, 500);
    QTest::mousePress(&view, Qt::LeftButton, {}, from);
    // Moves in steps of 50 pixels, so that the view sees a drag and not a single jump. Dragging to
    // the right brings back earlier templates.
    for (int x = 0; x <= 300; x += 50)
        QTest::mouseMove(&view, from + QPoint(x, 0), 5);
    QTest::mouseRelease(&view, Qt::LeftButton, {}, from + QPoint(300, 0));
    EXPECT_TRUE(waitFor([&] { return model->selected() < 3; }));

    // Whoever doesn't wait for the row gets the one that they see in its middle.
    model->select(0);
    const auto isInTheMiddle = [&] {
        // A template without a place counts as standing at 0, far from the middle, so the wait
        // goes on instead of failing on an empty value.
        return std::abs(page::placeOf(view, "template-tpl-001").value_or(QPoint()).x() - view.width() / 2) < 5;
    };
    // The row has to come to rest first, or the next drag would start from an unknown position.
    ASSERT_TRUE(waitFor(isInTheMiddle));
    // Looked up before the drag, so that the click can follow the release without delay.
    const QPoint proceed = page::placeOf(view, "template-selection-proceed").value();
    QTest::mousePress(&view, Qt::LeftButton, {}, from);
    for (int x = 0; x <= 300; x += 50)
        QTest::mouseMove(&view, from - QPoint(x, 0), 5);
    QTest::mouseRelease(&view, Qt::LeftButton, {}, from - QPoint(300, 0), 200); // without a swing
    // The model must still hold the old choice here, or the click below would prove nothing about
    // the template in the middle.
    ASSERT_EQ(model->selected(), 0);
    QTest::mouseClick(&view, Qt::LeftButton, {}, proceed);
    // The click has already led on, so neither a second proceed() nor a late goBack() may move the
    // navigator.
    model->proceed();
    model->goBack();
    // Still two pages: the session has taken the place of the selection, so going back from it
    // doesn't lead there.
    ASSERT_EQ(navigator.pages().size(), 2);
    EXPECT_EQ(navigator.currentRoute(), "/session-flow");
    EXPECT_EQ(navigator.pages().last().arguments,
              QVariantMap({{"eventId", events.activeEvent()->id}, {"templateId", "tpl-002"}}));
}

// One that is being installed ends while a guest chooses.
TEST_F(StartPages, TheChosenTemplateStaysInTheMiddle) {
    navigator.openRoute("/template-select", {{"activeTemplateId", "tpl-001"}});
    const auto model = selection();
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/start/TemplateSelectionPage", *model));
    // Needs both halves: the model must have this template selected, and its picture must stand
    // within 5 pixels of the middle. An index outside the list gives value() a default template,
    // whose id doesn't match.
    const auto isInTheMiddle = [&](const QString &id) {
        const auto stands = [&] {
            return std::abs(page::placeOf(view, "template-" + id).value_or(QPoint()).x() - view.width() / 2) < 5;
        };
        return model->templates().value(model->selected()).id == id && waitFor(stands);
    };
    ASSERT_TRUE(page::click(view, "template-tpl-002"));
    ASSERT_TRUE(isInTheMiddle("tpl-002"));
    const auto install = [&](const QString &id, bool atTheEnd) {
        async::wait(templates.change([&](TemplateLibrary &library) {
            // A copy of the last template under a new id serves as the installed one.
            Template installed = library.templates.last();
            installed.id = id;
            library.templates.insert(atTheEnd ? library.templates.size() : 0, installed);
        }));
    };
    install("last", true);
    EXPECT_TRUE(isInTheMiddle("tpl-002"));
    // Inserting in front moves tpl-002 one index on, so a model that kept the index alone would
    // now select its neighbour. Adding at the end, as above, leaves the index as it was.
    install("first", false);
    EXPECT_TRUE(isInTheMiddle("tpl-002"));
}

// The pictures also become the themes' previews: THEMES names the others.
TEST_F(StartPages, AThemeInvitesGuests) {
    WelcomeModel welcome(events, today, carousel, live, camera, navigator);
    async::wait(carousel.load());
    // Takes several names with commas between them. Without the variable, one theme is enough for
    // the test.
    for (const QString &theme : qEnvironmentVariable("THEMES", "wedding_garden").split(',')) {
        const QString file = "assets/welcome_themes/premium_v3/backgrounds/" + theme + ".jpg";
        async::wait(carousel.applyTheme(theme, AppPaths::shipped(file), theme));
        ScreensaverService::Settings settings = carousel.settings();
        settings.showClock = settings.showBrand = false;
        carousel.change(settings);
        EXPECT_TRUE(welcome.hasTitle());
        for (const QSize size : {QSize(1920, 1080), QSize(1080, 1920)}) {
            QQuickView view;
            // The QML below is given as text, and the engine finds the Kiosk modules that it
            // imports under this path.
            view.engine()->addImportPath("qrc:/qt/qml");
            page::showTexts(*view.engine(), "zh-CN");
            QQmlComponent component(view.engine());
            component.setData(R"(import QtQuick; import Kiosk.GuestScreens; import Kiosk.Ui
                Item {
                    id: page
                    required property WelcomeModel model
                    readonly property real zoom: Theme.guestZoom(page)
                    WelcomeBackground { anchors.fill: parent; model: page.model; zoom: page.zoom }
                    WelcomeHero { anchors.fill: parent; model: page.model; zoom: page.zoom }
                    FeatureChips {
                        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 24 }
                        scale: page.zoom
                        transformOrigin: Item.Bottom
                        model: page.model
                    }
                })",
                              {});
            // The root's model is a required property, so it has to be there at creation and can't
            // be set afterwards.
            QObject *const shown = component.createWithInitialProperties({{"model", QVariant::fromValue(&welcome)}});
            ASSERT_TRUE(shown) << component.errorString().toStdString();
            view.setContent({}, nullptr, shown);
            // The root item has no size of its own, so it has to follow the view for its anchored
            // children to fill the picture.
            view.setResizeMode(QQuickView::SizeRootObjectToView);
            view.resize(size);
            view.show();
            // A pixel at the left edge, halfway down, tells that the background has arrived: the
            // page counts as ready once it is darker than 200.
            const auto isDecoded = [&] { return view.grabWindow().pixelColor(5, size.height() / 2).lightness() < 200; };
            EXPECT_TRUE(waitFor(isDecoded));
            EXPECT_TRUE(page::savePicture(view, QStringLiteral("theme_%1_%2").arg(theme).arg(size.width())));
        }
    }
}

TEST_F(StartPages, TheCarouselStandsInForNoPictureThatIsThere) {
    async::wait(carousel.load());
    const QString shipped = AppPaths::shipped("assets/welcome_themes/premium_v3/backgrounds/wedding_garden.jpg");
    async::wait(carousel.applyTheme("wedding_garden", shipped, "花园"));
    const QString picture = folder.filePath("welcome.jpg");
    Event wedding;
    wedding.welcome.backgroundImagePath = picture;
    start(wedding);
    const WelcomeModel welcome(events, today, carousel, live, camera, navigator);
    // The event names a picture, but no file of that name exists yet.
    EXPECT_TRUE(welcome.showsCarousel());
    replaceFile(picture, "half a picture"); // the camera does
    // That the file exists is enough, even though its content can't be decoded. The same model
    // gives the new answer.
    EXPECT_FALSE(welcome.showsCarousel());
}

TEST_F(StartPages, WithoutAnEventAllTemplatesAreOffered) {
    played.plug(false);
    WelcomeModel welcome(events, today, carousel, live, camera, navigator);
    welcome.start();
    ASSERT_TRUE(waitFor([this] { return navigator.currentRoute() == "/template-select"; }));
    const auto model = selection();
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/start/TemplateSelectionPage", *model));
    // The search must have ended too, or the picture would show a page that is still looking for a
    // camera.
    ASSERT_TRUE(waitFor([&] { return model->isLoaded() && !model->camera()->isSearching(); }));
    EXPECT_EQ(model->templates().size(), templates.templates().size());
    EXPECT_EQ(model->selected(), 0);
    EXPECT_TRUE(page::savePicture(view, "template_select_no_camera"));

    played.plugged = true;
    ASSERT_TRUE(page::click(view, "rescanCameras"));
    EXPECT_TRUE(waitFor([&] { return model->camera()->cameraId() == "played:1"; }));
    ASSERT_TRUE(page::click(view, "backButton"));
    EXPECT_EQ(navigator.currentRoute(), "/dashboard");
    // Going back removes the selection instead of putting another home page on top of it.
    EXPECT_EQ(navigator.pages().size(), 1);
}

// Of a table card and templates that this booth doesn't have, too.
TEST_F(StartPages, GuestsAlwaysChooseAmongTemplatesWithPhotos) {
    async::wait(templates.ensureLoaded());
    // Counted before the card is added, so a list of this length later on shows that the card was
    // left out.
    const qsizetype all = templates.templates().size();
    // A copy, so that tpl-005 itself keeps its photos when they are removed from the card.
    Template card = *templates.findTemplate("tpl-005");
    card.id = "card";
    card.elements.removeIf([](const TemplateElement &element) { return element.type == ElementType::Photo; });
    // The card goes to the front, where it would be the first one offered if it weren't left out.
    async::wait(templates.change([&card](TemplateLibrary &library) { library.templates.prepend(card); }));
    // One usable template is enough to keep to the event's list. When none is left, because they
    // have no photos, aren't there or weren't named, the whole library is offered.
    const QList<std::pair<QStringList, qsizetype>> cases{
        {{"card", "tpl-005"}, 1}, {{"card"}, all}, {{"gone"}, all}, {{"card", "gone"}, all}, {{}, all}};
    for (const auto &[ofEvent, count] : cases) {
        navigator.openRoute("/template-select", {{"templateIds", ofEvent}, {"activeTemplateId", "card"}});
        const auto model = selection();
        ASSERT_TRUE(waitFor([&] { return model->isLoaded(); }));
        EXPECT_EQ(model->templates().size(), count) << ofEvent.join(' ').toStdString();
        EXPECT_EQ(model->templates().first().id, count == 1 ? "tpl-005" : "tpl-001");
        // The active template is the card, which isn't offered, so the choice falls on the first
        // one.
        EXPECT_EQ(model->selected(), 0);
    }
}

TEST_F(StartPages, SaysWhenThereIsNoTemplate) {
    async::wait(templates.change([](TemplateLibrary &library) { library.templates.clear(); }));
    navigator.openRoute("/template-select", {{"templateIds", QStringList{"gone"}}});
    const auto model = selection();
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/start/TemplateSelectionPage", *model));
    ASSERT_TRUE(waitFor([&] { return model->isLoaded(); }));
    // With nothing to choose, proceed() must leave the guest on this page rather than open a
    // session without a template.
    model->proceed();
    EXPECT_EQ(navigator.currentRoute(), "/template-select");
    EXPECT_TRUE(page::savePicture(view, "template_select_none"));
}

TEST_F(StartPages, GoesHomeWhenTheGuestHasGone) {
    navigator.openRoute("/template-select");
    // Nobody touches this model, so its short time limit of 100 ms runs out and brings the
    // navigator home.
    const TemplateSelectionModel model(templates, live, camera, sounds, navigator, {}, 100ms);
    EXPECT_TRUE(waitFor([this] { return navigator.currentRoute() == "/dashboard"; }));
}

TEST_F(StartPages, AStrangersCameraIsNotShownUntilSomebodyChoosesIt) {
    played.others = {{.id = "ptpip:192.168.1.9:15740", .name = "Z 6"}};
    played.plug(true); // behind the other one
    WelcomeModel welcome(events, today, carousel, live, camera, navigator);
    EXPECT_TRUE(waitFor([&] { return welcome.camera()->cameraId() == "played:1"; }));
    played.plug(false);
    // The other camera is still listed, but it must not step in for the one that was unplugged.
    EXPECT_EQ(welcome.camera()->cameraId(), "");
}

TEST_F(StartPages, TheNextGuestGetsTheBetterCamera) {
    async::wait(camera.find());
    EXPECT_EQ(camera.key(), "played:1");
    TetheredCamera eos; // switched on later
    registry.add(eos);
    async::wait(service.forceRefreshAllCameras());
    // Both cameras have to be known before the next check, or keeping the old one would prove
    // nothing.
    ASSERT_TRUE(waitFor([&] { return service.devices().size() == 2; }));
    // A better camera that turns up doesn't replace the one already in use.
    EXPECT_EQ(camera.key(), "played:1");
    // A new GuestCamera stands for the next guest, and with it the choice is made afresh.
    const GuestCamera next(live, camera);
    EXPECT_TRUE(waitFor([&] { return next.cameraId() == "iccptp:1"; }));
}
