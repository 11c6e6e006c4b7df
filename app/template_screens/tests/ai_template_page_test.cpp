/*
 * Walks a print that somebody likes through the AI template page until it is a saved template,
 * against a MakerServer that can be told to refuse, lose or delay jobs. The fixture signs a booth
 * in, puts the print on disk and opens the page's model the way a caller would, by asking for a
 * route and keeping the answer. One test clicks through the page and saves pictures of it; the
 * other drives the model alone through random trouble. Both compare the server's list of bills
 * with the jobs that were started.
 */
#include "base/files.h"
#include "cloud/core/tests/booth.h"
#include "pictures/jpeg_codec.h"
#include "platform/app_paths/app_paths.h"
#include "template_screens/ai/ai_template_model.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QPainter>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <random>

namespace {

// A print that somebody likes: two photos on a flowery ground, with names.
QByteArray likedPrint() {
    const QImage ground(AppPaths::shipped("assets/welcome_themes/premium_v3/backgrounds/wedding_garden.jpg"));
    QImage print(1200, 1800, QImage::Format_RGB32);
    print.fill("#E8D9C5");
    QPainter painter(&print);
    painter.drawImage(print.rect(), ground);
    painter.fillRect(120, 144, 960, 594, QColor("#6E8FA8"));
    painter.fillRect(120, 792, 960, 594, QColor("#A86E7C"));
    painter.setPen(Qt::white);
    QFont font;
    font.setPixelSize(90);
    painter.setFont(font);
    painter.drawText(QRect(0, 1450, 1200, 200), Qt::AlignCenter, "Anna & Ben");
    // The painter has to let go of the image before it is compressed.
    painter.end();
    return compressJpeg(print, 90);
}

class AiTemplatePageTest : public testing::Test {
protected:
    AiTemplatePageTest() {
        // PAGE_LANGUAGE gives the saved pictures in another language. The messages that the tests
        // expect are written in Chinese, so those checks presume the default.
        async::wait(locale_.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
        signIn();
        mode_.set(AppMode::admin);
        navigator_.setRoutes({"/dashboard", "/ai-template"});
        replaceFile(folder_.filePath("print.jpg"), likedPrint());
    }
    // The body runs before any member is destroyed, so the pages close while the model, its handle
    // and made_ still exist for a request that is waiting in askForTemplate().
    ~AiTemplatePageTest() override {
        navigator_.closeAll();
        booth_->end();
        qunsetenv("BOOTH_SERVER");
    }
    // Also called in the middle of the random walk, after a step that has signed the account out.
    // The heartbeat comes after the account is signed in.
    void signIn() {
        async::wait(booth_->account.signIn(server_.phone(), Secret(server_.password())));
        async::wait(booth_->machine.heartbeat());
    }
    // The request is started but not awaited, because it ends only when the page answers. The page
    // must already be the navigator's last one when detach() returns, since the handle is made
    // from it on the next line.
    AiTemplateModel &openModel() {
        async::detach(&navigator_, askForTemplate(), [](const Problem &) {});
        handle_ = std::make_unique<PageHandle>(navigator_, navigator_.pages().last());
        model_ =
            std::make_unique<AiTemplateModel>(client_, templates_, locale_, *handle_, std::chrono::milliseconds(50));
        return *model_;
    }
    // Resumes when the page gives its answer, so made_ stays invalid until then. The saving step
    // relies on that to see that it is done.
    QCoro::Task<> askForTemplate() {
        auto asking = navigator_.askRoute("/ai-template");
        made_ = co_await asking;
    }
    // False means that the model was still busy when waitFor() gave up, so callers wrap this in
    // ASSERT_TRUE.
    bool rests() {
        return waitFor([&] { return !model_->isBusy(); });
    }
    qsizetype bills() { return server_.call({"ai-bills"}).toArray().size(); }

    MakerServer server_;
    // A member only for its effect: members are made in the order in which they are declared, so
    // the address is in the environment after server_ exists and before booth_ is built. Moving
    // this line changes that order.
    const bool isAsked_ = qputenv("BOOTH_SERVER", server_.address().toUtf8());
    QTemporaryDir folder_;
    std::unique_ptr<Booth> booth_ = std::make_unique<Booth>(server_, folder_.path());
    LocaleService locale_{booth_->preferences, AppPaths::shipped("lib/l10n")};
    TemplateService templates_{booth_->preferences, folder_.filePath("pictures")};
    AiJobClient client_{booth_->api, booth_->machine};
    AppModeHolder mode_;
    Navigator navigator_{mode_};
    QVariant made_;
    std::unique_ptr<PageHandle> handle_;
    std::unique_ptr<AiTemplateModel> model_;
    // Declared last and so destroyed first: the view goes while the model that it shows is still
    // there.
    std::unique_ptr<QQuickView> view_ = std::make_unique<QQuickView>();
};

} // namespace

TEST_F(AiTemplatePageTest, APrintBecomesATemplate) {
    server_.call({"ai-pace", "0.2", "1024"});
    AiTemplateModel &model = openModel();
    ASSERT_TRUE(page::open(*view_, "TemplateScreens/ai/AiTemplatePage", model));
    EXPECT_TRUE(page::savePicture(*view_, "ai_template_empty"));
    // Stands in for the operator's choice of a file. It is set for this one click only, so that no
    // later click finds it.
    qputenv("BOOTH_CHOOSE", folder_.filePath("print.jpg").toUtf8());
    ASSERT_TRUE(page::click(*view_, "ai-empty-upload"));
    qunsetenv("BOOTH_CHOOSE");
    ASSERT_TRUE(waitFor([&] { return model.hasReference(); }));
    model.setNames("Mia & Jonas");
    model.setDate("2027-05-01");
    // Leaves the page without a marked region, so the click on generate must end in a message and
    // not in a job.
    model.regions()->removeSelected();
    ASSERT_TRUE(page::click(*view_, "ai-generate"));
    EXPECT_EQ(model.problem(), "请在画布内标注 1–8 个照片区域，宽高至少 2%");
    ASSERT_TRUE(page::click(*view_, "aiDraw"));
    EXPECT_TRUE(page::savePicture(*view_, "ai_template_drawing"));
    // The first region alone makes the complaint go away. Drawing is then switched on again before
    // the second region.
    model.regions()->draw({0.1, 0.08}, {0.9, 0.41});
    EXPECT_EQ(model.problem(), "");
    model.regions()->setDrawing(true);
    model.regions()->draw({0.1, 0.44}, {0.9, 0.77});
    EXPECT_TRUE(page::savePicture(*view_, "ai_template_marked"));
    ASSERT_TRUE(page::click(*view_, "ai-adjust-crop"));
    ASSERT_TRUE(page::placeOf(*view_, "applyCrop"));
    EXPECT_TRUE(page::savePicture(*view_, "ai_template_crop"));
    ASSERT_TRUE(page::click(*view_, "applyCrop"));
    ASSERT_TRUE(rests());

    server_.fault("/api/ai/templates", "403"); // it has forgotten this booth, which introduces itself
    server_.call({"ai-refuse", "1"});
    ASSERT_TRUE(page::click(*view_, "ai-generate"));
    ASSERT_TRUE(rests());
    EXPECT_EQ(model.problem(), "描述含有不支持的内容，请修改后重试");
    EXPECT_FALSE(model.isLocked());
    EXPECT_TRUE(page::savePicture(*view_, "ai_template_failed"));

    server_.fault("/api/ai/templates", "lost"); // the job is there, but the booth doesn't know
    ASSERT_TRUE(page::click(*view_, "ai-generate"));
    ASSERT_TRUE(rests());
    EXPECT_TRUE(model.isLocked());
    EXPECT_TRUE(page::savePicture(*view_, "ai_template_unfinished"));
    // Slower than the 0.2 from above, and the picture of the painting is taken before the wait for
    // the result.
    server_.call({"ai-pace", "2", "1024"});
    // Leaving with an unfinished job asks first. Cancelling must keep the page and the job, or
    // there would be nothing to resume.
    ASSERT_TRUE(page::click(*view_, "back"));
    EXPECT_TRUE(page::savePicture(*view_, "ai_template_leaving"));
    ASSERT_TRUE(page::click(*view_, "dialogCancel"));
    ASSERT_TRUE(page::click(*view_, "aiResume"));
    EXPECT_TRUE(page::savePicture(*view_, "ai_template_painting"));
    ASSERT_TRUE(waitFor([&] { return model.hasResult(); }));
    // Generate was clicked twice with regions marked. Resuming the lost job must not add a third
    // bill.
    EXPECT_EQ(bills(), 2);
    EXPECT_TRUE(page::savePicture(*view_, "ai_template_painted"));
    for (const QSize size : {QSize(1920, 1080), QSize(900, 1600)}) {
        // An assignment alone would build the new view before it destroys the old one, hence the
        // reset.
        view_.reset(); // two at a time disturb each other's pictures
        view_ = std::make_unique<QQuickView>();
        ASSERT_TRUE(page::open(*view_, "TemplateScreens/ai/AiTemplatePage", model, size));
        ASSERT_TRUE(page::placeOf(*view_, "ai-save"));
        EXPECT_TRUE(page::savePicture(*view_, QString("ai_template_painted_%1").arg(size.width())));
    }
    ASSERT_TRUE(page::click(*view_, "back")); // it was paid for
    EXPECT_TRUE(page::savePicture(*view_, "ai_template_unsaved"));
    ASSERT_TRUE(page::click(*view_, "dialogCancel"));
    EXPECT_EQ(navigator_.currentRoute(), "/ai-template");
    ASSERT_TRUE(page::click(*view_, "ai-save"));
    // Waits for either outcome, so that a failed save shows its message in the next check instead
    // of running out of time.
    ASSERT_TRUE(waitFor([&] { return made_.isValid() || !model.problem().isEmpty(); }));
    EXPECT_EQ(model.problem(), "");
    const Template *made = templates_.findTemplate(made_.toString());
    ASSERT_TRUE(made);
    // One photo for each of the two marked regions.
    EXPECT_EQ(made->photoCount, 2);
    EXPECT_TRUE(templates_.findAsset(made->id + "-bg"));
}

// Whatever happens on the way, the store pays for each job that the operator has started, once, and all that was typed
// stays, as does the last picture.
TEST_F(AiTemplatePageTest, PaysOnceForEachJobThroughAnyTrouble) {
    // An unset or unreadable WALK counts as 0 and gives 25 steps.
    const int steps = qEnvironmentVariableIntValue("WALK") > 0 ? qEnvironmentVariableIntValue("WALK") : 25;
    server_.call({"ai-pace", "0", "64"});
    AiTemplateModel &model = openModel();
    model.chooseReference(folder_.filePath("print.jpg"));
    ASSERT_TRUE(rests());
    model.setDescription("一束白玫瑰");
    // The tuple holds copies, so the first call is a snapshot that later changes in the model
    // can't touch.
    const auto typed = [&] {
        return std::tuple(model.name(), model.description(), model.regions()->all(), model.hasReference());
    };
    const auto before = typed();
    // A fixed seed repeats the same events in each run, so a failing step can be found again.
    std::mt19937 chance(27);
    int started = 0;
    // One press of generate. A pending job is continued and not counted again, which is why
    // isPending() is read before the call. A refusal takes the job out of the count, also when an
    // earlier press had counted it: 4 started become 5, and then 4 again.
    const auto go = [&] {
        const bool isNew = !model.isPending(), hadResult = model.hasResult();
        model.generate();
        ASSERT_TRUE(rests());
        const bool isRefused = model.status() == "ai_tpl_unfinished" && !model.isPending() && !model.canResume();
        if (isNew) ++started;
        if (isRefused) --started;
        ASSERT_EQ(typed(), before);
        ASSERT_TRUE(model.hasResult() || !hadResult); // it was paid for
    };
    for (int step = 0; step < steps; ++step) {
        static const QStringList kinds{"lost", "cut", "login-page", "503", "401", "403", "changed", "redirect"};
        // Events 0 to 7 pick a fault from the list and 8 to 11 are the cases below. With 12 and
        // 13, and with 11 on steps that 3 doesn't divide, nothing is disturbed.
        const int event = int(chance() % 14);
        if (event < kinds.size()) server_.fault("/api/ai/templates", kinds[event], 1 + int(chance() % 2));
        if (event == 8) server_.call({"ai-refuse", "1"});
        if (event == 9) server_.call({"ai-credit", booth_->api.storeId(), QString::number(60 * bills())});
        if (event == 10) async::wait(booth_->account.signOut());
        if (event == 11 && step % 3 == 0) {
            // The pace is told again after the restart.
            server_.stop();
            server_.start();
            server_.call({"ai-pace", "0", "64"});
        }
        go();
        // A failed ASSERT inside go() leaves only the lambda, so the test has to stop here itself.
        if (HasFatalFailure()) return;
        if (event == 9) server_.call({"ai-credit", booth_->api.storeId(), "1000000"});
        if (event == 10) signIn();
    }
    // A pending job is already in the count, so each one is brought to its end before the bills
    // are compared.
    server_.heal();
    while (model.isPending())
        go();
    EXPECT_EQ(bills(), started);
    // Keeps the comparison from passing on a walk that hardly started anything: 25 steps need at
    // least 4 jobs.
    EXPECT_GT(started, steps / 8);
}
