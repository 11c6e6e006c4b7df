/*
 * Tests how styles are given to frames, how the service's answers are read, and that a photo in
 * one style is ordered once. The fixture signs a booth in at a test server and builds an AiStyle
 * on it. Its tests plant faults by path, then compare pictures and count requests and bills.
 */
#include "ai_styles/ai_style.h"

#include "base/files.h"
#include "cloud/core/tests/booth.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "testing/wait.h"

namespace {

Template designWith(const QList<int> &photos) { // one for each frame: a, b, c …
    Template design;
    for (const int photo : photos) {
        // The id comes from the number of frames so far: {0, 0, 1} gives a and b with photo 0 and
        // c with photo 1.
        TemplateElement frame{.id = QString(QChar('a' + int(design.elements.size())))};
        frame.slotIndex = photo;
        design.elements << frame;
    }
    return design;
}

// The faces are example pictures of dlib, which must be installed at this path.
QByteArray face(const QString &number) {
    return readFile("/usr/share/doc/libdlib19.1/examples/faces/2008_" + number + ".jpg");
}

// A booth that the server knows.
class AiStyleTest : public testing::Test {
protected:
    // The steps build on each other: the booth signs in and sends a heartbeat before anything is
    // painted, and AiStyle keeps a reference to the requests made just before it.
    AiStyleTest() {
        qputenv("BOOTH_SERVER", server.address().toUtf8());
        server.call({"ai-sketch", "6"});
        booth = std::make_unique<Booth>(server, folder.path());
        async::wait(booth->account.signIn(server.phone(), Secret(server.password())));
        async::wait(booth->machine.heartbeat());
        requests = std::make_unique<StyleRequests>(booth->api, booth->http);
        ai = std::make_unique<AiStyle>(*requests);
    }
    ~AiStyleTest() override {
        // Runs before the members are destroyed, so ai and requests still exist while the booth
        // ends.
        booth->end();
        qunsetenv("BOOTH_SERVER");
    }

    // Counts orders only; fetching a finished picture under /ai/ is not among them.
    qsizetype asked() { return server.requests("/api/ai/stylize").size(); }

    // Members are destroyed from the last to the first, so ai goes before the requests it refers
    // to, and the server goes last.
    MakerServer server;
    QTemporaryDir folder;
    std::unique_ptr<Booth> booth;
    std::unique_ptr<StyleRequests> requests;
    std::unique_ptr<AiStyle> ai;
};

} // namespace

TEST(AiChoice, OneRuleTellsEachFramesStyle) {
    // Frames a and b show photo 0, c photo 1, d photo 2 and e photo 3. With three photos e drops
    // out, d is hidden and c has an unknown style, so a and b remain.
    Template design = designWith({0, 0, 1, 2, 3});
    design.elements[0].aiStyle = "anime";
    design.elements[1].aiStyle = "cyberpunk";
    design.elements[2].aiStyle = "from-a-newer-release";
    design.elements[3].aiStyle = "diorama";
    design.elements[3].visible = false;
    design.elements[4].aiStyle = "diorama"; // there are three photos
    using Styles = QMap<QString, QString>;
    EXPECT_EQ(frameStyles(design, 3, {}), Styles({{"a", "anime"}, {"b", "cyberpunk"}}));
    // Entries for single frames win over the template: b loses its style, and c gets a known one
    // in place of the unknown.
    EXPECT_EQ(frameStyles(design, 3, {.frames = {{"b", ""}, {"c", "royal_oil"}}}),
              Styles({{"a", "anime"}, {"c", "royal_oil"}}));
    EXPECT_EQ(frameStyles(design, 3, {.followTemplate = false}), Styles());
    // One style for all still reaches only visible frames with a photo. Of a, b and c, a is
    // excepted by its own entry.
    EXPECT_EQ(frameStyles(design, 3, {.followTemplate = false, .style = "anime", .frames = {{"a", ""}}}),
              Styles({{"b", "anime"}, {"c", "anime"}}));
}

TEST(StyledAnswer, OnlyAPictureOrItsAddressCounts) {
    // Folds the three outcomes into one string to compare: the picture's bytes, its address or the
    // problem's code.
    const auto read = [](const QByteArray &type, const QByteArray &body) -> QString {
        try {
            const StyledAnswer answer = readStyledAnswer({200, {{"Content-Type", type}}, body});
            return answer.picture.isEmpty() ? answer.address.toString() : QString(answer.picture);
        } catch (const Problem &problem) {
            return problem.code();
        }
    };
    // Neither capitals nor a charset after the type may keep a picture from being recognised.
    EXPECT_EQ(read("IMAGE/JPEG; charset=utf-8", "picture"), "picture");
    // Where both are given, the picture in the answer wins over the address.
    EXPECT_EQ(read("application/json", R"({"imageBase64": "cGljdHVyZQ==", "imageUrl": "https://x/y"})"), "picture");
    EXPECT_EQ(read("application/json", R"({"imageBase64": "", "imageUrl": "https://x/y"})"), "https://x/y");
    // A character outside the alphabet must fail the whole answer; Qt's decoder skips such
    // characters unless told otherwise.
    EXPECT_EQ(read("application/json", R"({"imageBase64": "cGlj*HVyZQ=="})"), "no_base64");
    EXPECT_EQ(read("application/json", R"({"imageUrl": "file:///etc/passwd"})"), "no_picture");
    EXPECT_EQ(read("application/json", R"({"imageUrl": ""})"), "no_picture");
    EXPECT_EQ(read("text/html", "<title>Hotel Wi-Fi</title>"), "no_json");
}

// The server answers in another form each time. The photo is larger than it takes, and lies on its side.
TEST_F(AiStyleTest, APhotoInAStyleIsPaidForOnce) {
    // At 3000 pixels it is over the 2048 that uploadOf() lets through, so this photo takes the
    // path that decodes and compresses, besides one used as it lies on the disk.
    const QImage large = decodePhoto(face("001322")).scaled(3000, 2000);
    const QList<QByteArray> photos{compressJpeg(large, 95), face("002079")};
    // Five frames make four pairs of photo and style, since a and b are alike. Hence four bills
    // below.
    const Template design = designWith({0, 0, 1, 1, 0});
    const QMap<QString, QString> styles{{"a", "charcoal_sketch"},
                                        {"b", "charcoal_sketch"},
                                        {"c", "charcoal_sketch"},
                                        {"d", "perler_beads"},
                                        {"e", "pop_naive"}};
    const AiStyle::Frames frames = async::wait(ai->stylizeFrames(design, photos, styles));
    ASSERT_EQ(frames.pictures.size(), 5) << frames.failed.join(' ').toStdString();
    EXPECT_EQ(frames.pictures["a"], frames.pictures["b"]);
    EXPECT_NE(frames.pictures["a"], frames.pictures["c"]);
    EXPECT_NE(frames.pictures["c"], frames.pictures["d"]);
    for (const QByteArray &picture : frames.pictures)
        EXPECT_EQ(photoFormat(picture), "jpeg");
    EXPECT_EQ(server.call({"ai-bills"}).toArray().size(), 4);

    const QMap<QString, QString> again{{"a", "charcoal_sketch"}};
    // The same photo and style come from painted_, so the count of requests stays at 4.
    EXPECT_EQ(async::wait(ai->stylizeFrames(design, photos, again)).pictures["a"], frames.pictures["a"]);
    EXPECT_EQ(asked(), 4);
    // An unknown style returns before anything is hashed or sent.
    EXPECT_EQ(async::wait(ai->stylizePhoto(photos[0], "none")), QByteArray());
    EXPECT_EQ(asked(), 4);
}

TEST_F(AiStyleTest, WhatFailsCostsTheStyleOnlyAndCanBeAskedAgain) {
    int count = 0;
    for (const char *fault : {"402", "500", "cut", "login-page", "redirect"}) {
        // Each fault holds for one request. As an empty result is not kept, the next round asks
        // again, and the count goes from 1 to 5, one for each fault.
        server.fault("/api/ai/stylize", fault, 1, "https://127.0.0.1:1/");
        EXPECT_EQ(async::wait(ai->stylizePhoto(face("001322"), "charcoal_sketch")), QByteArray()) << fault;
        EXPECT_EQ(asked(), ++count) << fault; // nothing repeats it
    }
    server.call({"ai-spoil", "half", "base64", "huge"});
    // These answers arrive but hold no usable picture. The fourth call succeeds only if none of
    // the three was kept.
    for (int spoilt = 0; spoilt < 3; ++spoilt)
        EXPECT_EQ(async::wait(ai->stylizePhoto(face("001322"), "charcoal_sketch")), QByteArray()) << spoilt;
    EXPECT_FALSE(async::wait(ai->stylizePhoto(face("001322"), "charcoal_sketch")).isEmpty());
}

// The server tells where the picture lies, and the line breaks while it comes.
TEST_F(AiStyleTest, WhatIsPaintedIsFetchedAndNotOrderedAgain) {
    const auto paint = [this](const QString &style) { return async::wait(ai->stylizePhoto(face("001322"), style)); };
    const auto bills = [this] { return server.call({"ai-bills"}).toArray().size(); };
    // Three other faces use up three answers, so the next order is the fourth. They must differ
    // from the face under test, or its painting would already be kept.
    const auto tellAnAddress = [this](const QString &style) { // as each fourth answer does
        for (const char *other : {"002079", "002506", "004176"})
            async::wait(ai->stylizePhoto(face(other), style));
    };
    tellAnAddress("charcoal_sketch");
    // A hundred faults outlast the tries to fetch the picture, so this call ends empty although
    // the painting is done and billed.
    server.fault("/ai/", "login-page", 100);
    EXPECT_TRUE(paint("charcoal_sketch").isEmpty());
    server.heal();
    server.fault("/ai/", "cut");
    EXPECT_FALSE(paint("charcoal_sketch").isEmpty());
    // Three other faces and one order for the face under test: the second call fetched the picture
    // from the address it already had.
    EXPECT_EQ(bills(), 4);

    tellAnAddress("pop_naive");
    server.fault("/ai/", "503", 100);
    EXPECT_TRUE(paint("pop_naive").isEmpty());
    server.heal();
    server.fault("/ai/", "404"); // the server has thrown it away meanwhile
    EXPECT_FALSE(paint("pop_naive").isEmpty());
    // Four from before, three other faces, one order whose picture could not be fetched, and one
    // new order after the 404 make nine.
    EXPECT_EQ(bills(), 9);
}

TEST_F(AiStyleTest, EightStylesWorkAtOnceAndHoldUpNothingElse) {
    // The eight requests stay without an answer, so they are all open while the rest is checked.
    server.fault("/api/ai/stylize", "silence", 8);
    QList<QFuture<QByteArray>> pictures;
    // Eight different styles give eight keys, so no call joins another; Shared starts each without
    // waiting for it.
    for (const QString &style : aiStyles().first(8))
        pictures << async::Shared<QByteArray>(ai->stylizePhoto(face("001322"), style)).future();
    ASSERT_TRUE(waitFor([this] { return asked() == 8; }));
    // The heartbeat has to get through while all eight hang. If they held up the booth's other
    // traffic, it would wait here.
    async::wait(booth->machine.heartbeat());
    EXPECT_TRUE(booth->api.isCloudReady());
    EXPECT_TRUE(ai->isRunning());
}
