#include "guest_booth.h"

#include "guest_screens/start/template_selection_model.h"

namespace {

struct StartPages : GuestBooth {
    std::unique_ptr<TemplateSelectionModel> selection() {
        return std::make_unique<TemplateSelectionModel>(templates, live, camera, sounds, navigator,
                                                        navigator.pages().last().arguments);
    }
};

} // namespace

TEST_F(StartPages, AGuestChoosesOneOfTheEventsTemplates) {
    Event wedding;
    wedding.templateIds = {"tpl-004", "tpl-001", "tpl-002", "tpl-003", "gone"};
    wedding.activeTemplateId = "tpl-003";
    start(wedding);
    WelcomeModel welcome(events, live, camera, navigator);
    welcome.start();
    welcome.start(); // a second tap
    ASSERT_EQ(navigator.pages().size(), 2);

    const auto model = selection();
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/start/TemplateSelectionPage", *model));
    ASSERT_TRUE(QTest::qWaitFor([&] { return model->isLoaded(); }));
    EXPECT_EQ(model->templates().size(), 4);
    EXPECT_EQ(model->selected(), 2);
    ASSERT_TRUE(page::click(view, "template-tpl-002"));
    EXPECT_EQ(model->selected(), 1);
    ASSERT_TRUE(page::click(view, "nextTemplate"));
    ASSERT_TRUE(page::click(view, "nextTemplate"));
    ASSERT_TRUE(page::click(view, "nextTemplate"));
    EXPECT_EQ(model->selected(), 3);
    savePictures("GuestScreens/start/TemplateSelectionPage", *model, "template_select", showsGuests);

    // A drag ends on the nearest one, and chooses it.
    const QPoint from(900, 500);
    QTest::mousePress(&view, Qt::LeftButton, {}, from);
    for (int x = 0; x <= 600; x += 20)
        QTest::mouseMove(&view, from + QPoint(x / 2, 0), 5);
    QTest::mouseRelease(&view, Qt::LeftButton, {}, from + QPoint(300, 0));
    EXPECT_TRUE(QTest::qWaitFor([&] { return model->selected() < 3; }));

    model->select(0);
    ASSERT_TRUE(page::click(view, "template-selection-proceed"));
    model->proceed();
    model->goBack();
    ASSERT_EQ(navigator.pages().size(), 2);
    EXPECT_EQ(navigator.currentRoute(), "/session-flow");
    EXPECT_EQ(navigator.pages().last().arguments, QVariantMap({{"templateId", "tpl-001"}}));
}

TEST_F(StartPages, WithoutAnEventAllTemplatesAreOffered) {
    still.isThere = false;
    WelcomeModel welcome(events, live, camera, navigator);
    welcome.start();
    const auto model = selection();
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/start/TemplateSelectionPage", *model));
    ASSERT_TRUE(QTest::qWaitFor([&] { return model->isLoaded() && !model->camera()->isSearching(); }));
    EXPECT_EQ(model->templates().size(), templates.templates().size());
    EXPECT_EQ(model->selected(), 0);
    EXPECT_TRUE(page::savePicture(view, "template_select_no_camera"));

    still.isThere = true;
    ASSERT_TRUE(page::click(view, "rescanCameras"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return model->camera()->cameraId() == "still:1"; }));
    ASSERT_TRUE(page::click(view, "backButton"));
    EXPECT_EQ(navigator.currentRoute(), "/dashboard");
    EXPECT_EQ(navigator.pages().size(), 1);
}

TEST_F(StartPages, SaysWhenThereIsNoTemplate) {
    navigator.openRoute("/template-select", {{"templateIds", QStringList{"gone"}}});
    const auto model = selection();
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/start/TemplateSelectionPage", *model));
    ASSERT_TRUE(QTest::qWaitFor([&] { return model->isLoaded(); }));
    model->proceed();
    EXPECT_EQ(navigator.currentRoute(), "/template-select");
    EXPECT_TRUE(page::savePicture(view, "template_select_none"));
}

TEST_F(StartPages, TheNextGuestGetsTheBetterCamera) {
    async::wait(camera.find());
    EXPECT_EQ(camera.key(), "still:1");
    StillCamera eos("iccptp"); // switched on later
    registry.add(eos);
    async::wait(service.forceRefreshAllCameras());
    ASSERT_TRUE(QTest::qWaitFor([&] { return service.devices().size() == 2; }));
    EXPECT_EQ(camera.key(), "still:1");
    const GuestCamera next(live, camera);
    EXPECT_TRUE(QTest::qWaitFor([&] { return next.cameraId() == "iccptp:1"; }));
}
