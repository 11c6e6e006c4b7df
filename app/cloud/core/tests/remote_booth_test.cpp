/*
 * Runs a booth, the maker's server and the phones that steer the booth in one test process, with a
 * script as the phone in one case. A test changes the page, the event or the mode, waits until the
 * change has passed through the server, and then looks at it as a phone would. Nothing arrives at
 * once, so states are awaited before they are compared. The cases cover pressing buttons, keeping
 * results for the right guests, ending the link, and presses under faults.
 */
#include "cloud/core/tests/steered_booth.h"
#include "testing/wait.h"

#include <QProcess>
#include <QRandomGenerator>

using namespace std::chrono_literals;

namespace {

class RemoteBoothTest : public testing::Test, protected SteeredBooth {
protected:
    RemoteBoothTest() : SteeredBooth({30ms, 200ms}) {}
};

TEST_F(RemoteBoothTest, PhonesSeeTheScreenAndPressItsButtons) {
    const QString link = token();
    EXPECT_LT(remote_->link().toString().size(), 80);
    remote_->offerTemplates({QJsonObject{{"id", "t1"}, {"name", "<script>"}}}, false);
    ASSERT_TRUE(waitFor([&] { return look(link)["templates"].toArray().size() == 1; }));
    const QJsonObject state = look(link)["state"].toObject();
    EXPECT_EQ(state["phase"], "welcome");
    EXPECT_EQ(state["printEnabled"], true);
    EXPECT_TRUE(state["preview"].toString().startsWith("/remote/p/"));

    // The page goes from step 1 to 2 with this press. The phone has to see scope "2" before the
    // next press, or it would press for a step the server does not know yet.
    EXPECT_EQ(press(link, "next", 1)["message"], "好");
    ASSERT_TRUE(waitFor([&] { return look(link)["state"].toObject()["scope"] == "2"; }));
    EXPECT_EQ(press(link, "refuse", 2)["message"], "不可重拍");
    // The refused press has ended step 2 as well, since the page counts on before it throws.
    EXPECT_EQ(press(link, "next", 2)["ok"], false); // pressed for a step that is over
    // Step 3 is the current one, but "delete" is not among the page's actions.
    EXPECT_EQ(press(link, "delete", 3)["ok"], false);
    EXPECT_EQ(look("guessed")["status"], 410);
    // Only the first "next" and "refuse" have reached the page; the other two were turned away
    // before it.
    EXPECT_EQ(page_.done.size(), 2);
}

TEST_F(RemoteBoothTest, TemplatesComeWithoutTheirPicturesIfThoseAreTooMuch) {
    const QString link = token();
    server_.fault("/api/remote-booth/desktop/sync", "503");
    remote_->offerTemplates({QJsonObject{{"id", "t1"}, {"preview", "data:image/jpeg;base64,/9g="}}}, true);
    // No heal() comes before this: the template has to reach the phone although a 503 was set for
    // the sync.
    ASSERT_TRUE(waitFor([&] { return look(link)["templates"].toArray().size() == 1; }));
}

TEST_F(RemoteBoothTest, TheLastResultStaysUntilTheNextGuestsBegin) {
    const QString link = token();
    // A missing lastResult reads as "", so an empty title stands for no result.
    const auto shown = [&] { return look(link)["state"].toObject()["lastResult"].toObject()["title"].toString(); };
    const auto group = [&] { return look(link)["state"].toObject()["group"].toInt(); };
    page_.phase = "result";
    ASSERT_TRUE(waitFor([&] { return look(link)["state"].toObject()["phase"] == "result"; }));
    // Later numbers are compared with this one, so the test does not depend on where counting
    // starts.
    const int guests = group();
    EXPECT_EQ(shown(), "");
    remote_->keepResult([] { return QJsonObject{{"title", "这一刻"}, {"albumUrl", "https://photos.example/e/1"}}; });
    page_.phase = "welcome";
    ASSERT_TRUE(waitFor([&] { return shown() == "这一刻"; }));
    // Going back to the start page does not end a group; leaving it for "templates" does.
    EXPECT_EQ(group(), guests) << "their phones tell them from the next ones by it";
    page_.phase = "templates";
    ASSERT_TRUE(waitFor([&] { return shown().isEmpty(); }));
    EXPECT_EQ(group(), guests + 1);
    const QJsonObject album = look(link)["state"].toObject()["earlierAlbums"].toArray().at(0).toObject();
    EXPECT_EQ(album["group"], guests);
    EXPECT_EQ(album["albumUrl"], "https://photos.example/e/1") << "it may get there when they have gone";
    // The page is still at "templates", so keeping a result is enough here to begin another group.
    // The title belongs to group guests + 1 and must not show up for guests + 2.
    remote_->keepResult([] { return QJsonObject{{"title", "下一组"}}; });
    EXPECT_TRUE(waitFor([&] { return group() == guests + 2; })) << "others begin before phones see the start page";
    page_.phase = "welcome";
    ASSERT_TRUE(waitFor([&] { return look(link)["state"].toObject()["phase"] == "welcome"; }));
    EXPECT_EQ(shown(), "");
}

// A phone shows neither a print that was taken again nor that of others.
TEST_F(RemoteBoothTest, APhoneKeepsItsOwnPrint) {
    const QString link = token();
    // Kept before the phone opens the link. The first line expected from the phone is "a guest",
    // so this title must not be said.
    remote_->keepResult([] { return QJsonObject{{"title", "the print of those before"}}; });
    QProcess phone;
    // The script's errors go to the test's own output and leave its standard output to the lines
    // that are compared.
    phone.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    phone.start("node", {QCoreApplication::applicationDirPath() + "/../../app/cloud/core/tests/print_on_phone.js",
                         server_.address() + "/remote#" + link});
    const auto says = [&](const QString &what) {
        EXPECT_TRUE(waitFor([&] { return phone.canReadLine(); })) << what.toStdString();
        // Takes exactly one line. A title that the phone should not have shown would be read by
        // the next call and fail there.
        EXPECT_EQ(QString(phone.readLine()).trimmed(), what);
    };
    const auto show = [this](const char *phase, const char *title) {
        page_.phase = phase;
        page_.title = title;
    };
    // A result that is followed by "capturing" was taken again, so "rejected" must not come back
    // at the start page.
    const std::pair<const char *, const char *> steps[] = {{"welcome", "a guest"},       {"result", "rejected"},
                                                           {"capturing", "once more"},   {"welcome", "nobody stayed"},
                                                           {"templates", "next guests"}, {"result", "their print"}};
    for (const auto &[phase, title] : steps) {
        show(phase, title);
        says(title);
    }
    const auto album = std::make_shared<QString>(); // the booth may ask once more when this has ended
    remote_->keepResult([album] { return QJsonObject{{"title", "their print, kept"}, {"albumUrl", *album}}; });
    show("welcome", "");
    says("their print, kept");
    show("result", "a stranger's print");
    ASSERT_TRUE(waitFor([&] { return look(link)["state"].toObject()["phase"] == "result"; }));
    // No says() follows for either of the stranger's titles. If the phone showed one, it would be
    // read in place of the line with the address below.
    remote_->keepResult([] { return QJsonObject{{"title", "a stranger's print, kept"}}; }); // who leaves sooner
    show("welcome", "");
    *album = "https://photos.example/e/1";
    // The address was filled in after the result had been kept, so the booth has to call the
    // function again and still match the answer to the earlier group.
    says("their print, kept " + *album);
    phone.closeWriteChannel();
    EXPECT_TRUE(phone.waitForFinished(60'000));
}

TEST_F(RemoteBoothTest, TheLinkEndsWithTheEventTheOperatorAndTheAccount) {
    // Signing out has to stay last: each round restores the event and the mode, but nothing signs
    // the account in again, and token() needs a link.
    const std::function<void()> ends[] = {
        [this] { event_.reset(); },
        [this] {
            event_ = RemoteBooth::Event{"event-1", false};
        }, // printing is switched off
        [this] { mode_.set(AppMode::admin); },
        [this] { async::wait(booth_->account.signOut()); },
    };
    for (const auto &end : ends) {
        event_ = RemoteBooth::Event{"event-1", true};
        mode_.set(AppMode::kiosk);
        const QString link = token();
        end();
        ASSERT_TRUE(waitFor([&] { return look(link)["status"] == 410; }));
        // Holds for an empty link as well as for a new one; only the old token must not come back.
        EXPECT_NE(remote_->link().fragment(), link);
    }
}

// Fingers, two phones, and answers that are lost, late or silent.
TEST_F(RemoteBoothTest, NoPressCountsTwiceOrInAnotherStep) {
    const QString link = token();
    // REMOTE_WALK sets the number of presses; unset, 0 or no number gives 40. The fixed seed below
    // repeats the same throws in each run.
    const int presses = qEnvironmentVariableIntValue("REMOTE_WALK") ?: 40;
    QRandomGenerator dice(7);
    QList<QFuture<QJsonObject>> answers;
    QSet<QString> pressed;
    QJsonValue scope;
    for (int each = 0; each < presses; ++each) {
        // One throw in three is 0 and keeps the scope of an earlier round, which may be over by
        // now.
        if (dice.bounded(3)) scope = look(link)["state"].toObject()["scope"]; // else what it has shown before
        if (dice.bounded(6) == 0) ++page_.step;                               // a finger on the screen
        if (dice.bounded(6) == 0) server_.fault("/api/remote-booth/desktop/sync", dice.bounded(2) ? "lost" : "503");
        // Lets the booth ask again at once, or the faults would leave it waiting out the gate's
        // pauses for much of the walk.
        booth_->api.gate.retryNow(booth_->api.base());
        const QString id = newPressId();
        pressed << id;
        const QJsonObject command{{"token", link}, {"id", id}, {"action", "next"}, {"scope", scope}};
        // One or two phones send the same id, so a press that is done twice shows up as a repeated
        // id in page_.done.
        for (int phone = 0; phone < 1 + int(dice.bounded(2)); ++phone) // it sends again what got no answer
            answers << async::Shared(ask("command", command)).future();
        const int pause = int(dice.bounded(100));
        QElapsedTimer time;
        time.start();
        while (!time.hasExpired(pause))
            QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
    }
    server_.heal();
    ASSERT_TRUE(waitFor(
        [&] { return std::all_of(answers.begin(), answers.end(), [](const auto &one) { return one.isFinished(); }); }));
    QSet<QString> done;
    for (const QJsonObject &command : page_.done)
        done << command["id"].toString();
    // A set drops repeated ids, so equal sizes mean that no press was done twice. The page itself
    // checks that each came for its current step.
    EXPECT_EQ(done.size(), page_.done.size());
    EXPECT_TRUE(pressed.contains(done));
    // With 40 presses at least 5 must get through, or the walk would pass with a booth that does
    // nothing.
    EXPECT_GT(done.size(), presses / 10);
}

} // namespace
