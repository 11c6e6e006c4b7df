/*
 * Checks the bridge functions against a scripted SDK. The fixture gives each test its own booth_,
 * whose play() sets how the camera and the SDK behave; then status numbers and photos are
 * compared. A photo says which shot it shows, as in "shot 00001", so one that belongs to an
 * earlier press stands out. The bridge keeps its state between calls, so the tests that use a
 * camera initialise the SDK, open a session and shut the SDK down at their end, for the next test
 * to start afresh.
 */
#include "camera_sdk_helper/bridge_listing.h"
#include "camera_sdk_helper/tests/scripted_booth.h"

#include <random>
#include <thread>

namespace {

class BridgeTest : public testing::Test {
protected:
    // Init has to answer 0 here, and it answers 2 while the SDK is still up, so a shutdown must
    // lie between two calls of this. A failed ASSERT leaves only this function, not the test that
    // called it.
    void open() {
        ASSERT_EQ(bridge_edsdk_init(), 0) << bridge_get_last_error();
        ASSERT_EQ(bridge_open_session(0), 0) << bridge_get_last_error();
    }
    // The shot that comes back, or the number of what failed.
    std::string shoot() {
        CapturedImage image{};
        int32_t status = bridge_take_picture(0);
        if (status == 0) status = bridge_download_image(0, &image);
        // Read before the image is freed. A failure gives its number as text, for example "-3",
        // whether it was the press or the fetch that failed.
        const std::string shot = status ? std::to_string(status) : end_of(image);
        bridge_free_image(&image);
        return shot;
    }

    ScriptedBooth booth_;
};

} // namespace

TEST_F(BridgeTest, DrivesACamera) {
    EXPECT_EQ(bridge_open_session(0), 1);
    ASSERT_EQ(bridge_edsdk_init(), 0) << bridge_get_last_error();
    EXPECT_EQ(bridge_edsdk_init(), 2);
    CameraInfoFFI *cameras = nullptr;
    int32_t count = 0;
    ASSERT_EQ(bridge_list_cameras(&cameras, &count), 0);
    ASSERT_EQ(count, 1);
    EXPECT_STREQ(cameras[0].model, "Canon EOS \"模拟\"");
    EXPECT_STREQ(cameras[0].serial, "012345678901");
    EXPECT_STREQ(cameras[0].firmware, "1.2");
    EXPECT_EQ(cameras[0].batteryLevel, 80);
    bridge_free_cameras(cameras, count);
    ASSERT_EQ(bridge_open_session(0), 0) << bridge_get_last_error();
    ASSERT_EQ(bridge_configure_capture(0, 3), 0) << bridge_get_last_error();

    EvfFrame frame{};
    EXPECT_EQ(bridge_download_evf_frame(0, &frame), 2);
    ASSERT_EQ(bridge_start_liveview(0), 0) << bridge_get_last_error();
    ASSERT_EQ(bridge_download_evf_frame(0, &frame), 0) << bridge_get_last_error();
    EXPECT_GT(frame.size, 1000);
    bridge_free_evf_frame(&frame);

    int32_t value = 0;
    // The values have no size of their own in the struct, so the union makes the room: four
    // numbers, the count and three values, which is what a `max_count` of 4 allows.
    union {
        PropertyDescFFI offered;
        int32_t room[4];
    };
    EXPECT_EQ(bridge_get_property_desc(0, 0x402, &offered, 4), 0);
    EXPECT_EQ(offered.count, 3);
    EXPECT_EQ(bridge_set_property(0, 0x402, offered.values[2]), 0);
    EXPECT_EQ(bridge_get_property(0, 0x402, &value), 0);
    EXPECT_EQ(value, 0x50);
    EXPECT_EQ(bridge_set_property(0, 0x106, 0x1FFFF), 0); // takes 16 bits
    EXPECT_EQ(bridge_get_property(0, 0x106, &value), 0);
    EXPECT_EQ(value, 0xFFFF);
    EXPECT_EQ(bridge_get_property(0, 0x7777, &value), -3);

    EXPECT_EQ(shoot(), "shot 00001");
    EXPECT_EQ(bridge_download_evf_frame(0, &frame), 2); // the shot has ended it
    EXPECT_EQ(bridge_prefocus(0), 0);
    EXPECT_EQ(shoot(), "shot 00002");
    bridge_edsdk_shutdown(); // where the SDK counts what it gets back
}

TEST_F(BridgeTest, BringsEachGuestTheirOwnPhotoOrNone) {
    open();
    int shot = 0;
    // Four zeros and one digit: good for shots 1 to 9, and the seven scripts need 1 to 7.
    const auto next = [&shot] { return "shot 0000" + std::to_string(++shot); };
    for (const char *script : {"photo late 90", "photo late 150", "photo late 390", "photo silent", "photo raw",
                               "EdsDownload code 0x2A", "EdsGetDirectoryItemInfo skip 9 code 0x2A"}) {
        booth_.play(script);
        EXPECT_EQ(shoot(), next()) << script;
    }
    bridge_edsdk_shutdown();

    // A photo that never came could still come, in the place of the next one.
    const std::pair<const char *, const char *> cases[] = {{"plug; photo lost", "shot 00009"},
                                                           {"no card; plug; photo late 1000", "shot 00011"}};
    for (const auto &[script, next_shot] : cases) {
        booth_.play("unplug");
        booth_.play(script);
        open();
        EXPECT_EQ(shoot(), "-3") << script;
        // Shot 8, or 10 in the second case, was taken and not fetched, so this press is refused
        // and takes nothing. That is why the press after reopening the session brings 9, or 11,
        // and not one more.
        EXPECT_EQ(shoot(), "-1") << script;
        booth_.play("photo raw");
        EXPECT_EQ(bridge_open_session(0), 0);
        EXPECT_EQ(shoot(), next_shot) << script;
        bridge_edsdk_shutdown();
    }
    // Once it has come, the next one can be taken.
    booth_.play("no card; photo late 401");
    open();
    // This is shot 12. A delay of 390 was still waited for above, 401 is not.
    EXPECT_EQ(shoot(), "-3");
    booth_.play("");
    EXPECT_EQ(shoot(), "shot 00013");
    bridge_edsdk_shutdown();
}

TEST_F(BridgeTest, TheFirstShotDoesNotWaitForAFullCard) {
    constexpr int photos = 5000;
    booth_.play("card holds 5000");
    open();
    const int before = booth_.items_described();
    ASSERT_EQ(bridge_configure_capture(0, 3), 0) << bridge_get_last_error();
    while (booth_.items_described() < before + photos)
        std::this_thread::sleep_for(1ms);
    const int listed = booth_.items_described();
    EXPECT_EQ(shoot(), "shot 00001");
    // Taking the shot may look at a few items but must not go through the card again, which would
    // add another 5000.
    EXPECT_LT(booth_.items_described() - listed, 100);
    bridge_edsdk_shutdown();
}

TEST_F(BridgeTest, SaysWhenTheCableIsPulledAndGoesOnAfterwards) {
    open();
    ASSERT_EQ(bridge_start_liveview(0), 0) << bridge_get_last_error();
    booth_.play("unplug");
    booth_.camera.reset();
    // Another device on the bus, whose interface class 7 is that of printers. The bridge still has
    // to say that the USB connection is gone, so the presence of just some device mustn't count as
    // the camera.
    const UsbDescription photoPrinter{.vendor = 0x04A9, .product = 0x3302, .interfaces = {{7, 1, 2, {{0x01}, {0x82}}}}};
    const PlayedUsbDevice printer(photoPrinter, 77);
    EvfFrame frame{};
    int32_t value = 0;
    EXPECT_EQ(bridge_download_evf_frame(0, &frame), 3);
    EXPECT_EQ(bridge_take_picture(0), 3);
    EXPECT_EQ(bridge_get_property(0, 0x402, &value), -3);
    EXPECT_TRUE(std::string(bridge_get_last_error()).ends_with("（USB 已断开）")) << bridge_get_last_error();
    booth_.camera.emplace();
    booth_.play("plug");
    CameraInfoFFI *cameras = nullptr;
    // Indexes hold until the next listing, so the camera that came back is listed before it is
    // opened. `value` serves as the count here.
    ASSERT_EQ(bridge_list_cameras(&cameras, &value), 0) << bridge_get_last_error();
    bridge_free_cameras(cameras, value);
    ASSERT_EQ(bridge_open_session(0), 0) << bridge_get_last_error();
    EXPECT_EQ(shoot(), "shot 00001");
    bridge_edsdk_shutdown();
}

TEST_F(BridgeTest, AnswersWhileTheSdkHangs) {
    open();
    booth_.play("EdsSendCommand hang");
    // Lowered for the one call that hangs, so the test needn't wait out the 30 s that are put back
    // right after.
    edsdk_dispatch::longest_run = 50ms;
    EXPECT_EQ(bridge_take_picture(0), -2);
    edsdk_dispatch::longest_run = 30s;
    int32_t value = 0;
    EXPECT_EQ(bridge_get_property(0, 0x402, &value), -2); // never had its turn
    EXPECT_EQ(bridge_edsdk_init(), 2);                    // needs none
    booth_.play("");
    // Nobody waits for that shot any more, so the next one is the first.
    EXPECT_EQ(shoot(), "shot 00001");
    bridge_edsdk_shutdown();
}

// The library, as other programs load it.
TEST_F(BridgeTest, IsOfferedAsALibrary) {
    void *const library = dlopen(SHUTTERLINK, RTLD_NOW | RTLD_LOCAL);
    ASSERT_TRUE(library) << dlerror();
    const auto init = reinterpret_cast<int32_t (*)()>(dlsym(library, "bridge_edsdk_init"));
    const auto shut_down = reinterpret_cast<void (*)()>(dlsym(library, "bridge_edsdk_shutdown"));
    ASSERT_TRUE(init && shut_down);
    // The bridge is linked into this program too. Unequal addresses show that dlsym() found the
    // library's own copy; otherwise the calls below would only test the linked one again.
    EXPECT_NE(init, bridge_edsdk_init);
    EXPECT_EQ(init(), 0);
    shut_down();
    dlclose(library); // while its thread waits for more
    open();
    bridge_edsdk_shutdown();
}

TEST_F(BridgeTest, TriesAnewWhatPasses) {
    const std::pair<const char *, int32_t> cases[] = {
        {"EdsOpenSession times 2 code 0x80", 0}, {"EdsOpenSession times 3 code 0x80", -1},
        {"EdsOpenSession times 2 code 0x2", 0},  {"EdsOpenSession code 0x61", -1}, // the same reference again
        {"EdsOpenSession code 0x99", -1},
    };
    ASSERT_EQ(bridge_edsdk_init(), 0);
    // The cases with 0x80 show three tries: two failures are made good by the third, three use
    // them up. Each case opens index 0 again, even when the one before has left a session. The
    // text checked below belongs to the last case, so 0x99 has to stay at the end.
    for (const auto &[script, status] : cases) {
        booth_.play(script);
        EXPECT_EQ(bridge_open_session(0), status) << script;
    }
    EXPECT_STREQ(bridge_get_last_error(), "EdsOpenSession 失败: EDSDK error 0x00000099");
    booth_.play("no focus");
    ASSERT_EQ(bridge_open_session(0), 0);
    EXPECT_EQ(bridge_prefocus(0), 0);
    EXPECT_EQ(shoot(), "-1");
    booth_.play("EdsDownloadEvfImage times 3 code 0xA102");
    EXPECT_EQ(bridge_start_liveview(0), -5);
    bridge_edsdk_shutdown();
}

TEST(Listing, KnowsACameraThatIsListedTwice) {
    const auto camera = [](const char *model, const char *serial, const char *port) {
        return ListedCamera{.model = model, .serial = serial, .firmware = {}, .port = port};
    };
    // The second list says which cameras are kept. The same model and serial at another port is
    // one camera, and so are two entries at port a, even with different models. In the fourth case
    // the later entry stays, so it isn't simply the first that wins.
    const std::pair<std::vector<ListedCamera>, std::vector<bool>> cases[] = {
        {{camera("R5", "1", "a"), camera("R5", "2", "b")}, {true, true}},
        {{camera("R5", "1", "a"), camera("R5", "1", "b")}, {true, false}},
        {{camera("R5", "", "a"), camera("R6", "", "a")}, {true, false}},
        {{camera("R5", "", "a"), camera("R5", "1", "b")}, {false, true}},
        {{camera("R5", "1", "a"), camera("R5", "", "b")}, {true, false}},
        {{camera("R5", "", ""), camera("R6", "", "")}, {true, true}},
    };
    for (const auto &[cameras, kept] : cases)
        EXPECT_EQ(without_duplicates(cameras), kept);
}

// Everything at once, from several threads, while cables are pulled and calls fail. The scripted SDK ends the program
// when it is used wrongly.
TEST_F(BridgeTest, SurvivesARandomWalk) {
    // The seed fixes the order of calls of one walker, though not how the four mix. Statuses
    // aren't checked, since a call may rightly fail while cables are pulled; what counts is that
    // nothing crashes or hangs.
    const auto walk = [](unsigned seed) {
        std::minstd_rand random(seed);
        for (int step = 0; step < 400; ++step) {
            // One step in eight draws -1, 0 or 1, so that wrong indexes come up too.
            const int32_t index = random() % 8 == 0 ? int32_t(random() % 3) - 1 : 0;
            CameraInfoFFI *cameras = nullptr;
            EvfFrame frame{};
            CapturedImage image{};
            int32_t value = 0;
            int32_t room[9];
            // 0 to 15 have a case each and 16 to 19 fall to the default, so about one step in five
            // asks for a live view frame.
            switch (random() % 20) {
            case 0:
                bridge_edsdk_shutdown();
                break;
            case 1:
                bridge_edsdk_reinit();
                break;
            case 2:
                bridge_list_cameras(&cameras, &value);
                bridge_free_cameras(cameras, value);
                break;
            case 3:
                bridge_close_session(index);
                break;
            case 4:
                bridge_configure_capture(index, 2);
                break;
            case 5:
                bridge_stop_liveview(index);
                break;
            case 6:
                bridge_prefocus(index);
                break;
            case 7:
                if (bridge_take_picture(index) == 0) bridge_download_image(index, &image);
                bridge_free_image(&image);
                break;
            case 8:
                bridge_take_picture(index);
                break;
            case 9:
                bridge_set_property(index, 0x402, 0x48);
                break;
            case 10:
                bridge_get_property(index, 0x402, &value);
                break;
            case 11:
                bridge_get_property_desc(index, 0x402, reinterpret_cast<PropertyDescFFI *>(room), 9);
                break;
            case 12:
                EXPECT_LT(std::string(bridge_get_last_error()).size(), 500u);
                break;
            case 13:
                bridge_edsdk_init();
                break;
            case 14:
                bridge_start_liveview(index);
                break;
            case 15:
                bridge_open_session(index);
                break;
            default:
                bridge_download_evf_frame(index, &frame);
                bridge_free_evf_frame(&frame);
            }
        }
    };
    std::atomic<bool> walking = true;
    std::thread trouble([&] {
        std::minstd_rand random(7);
        const char *scripts[] = {"",
                                 "unplug",
                                 "plug",
                                 "plug",
                                 "photo raw",
                                 "photo silent",
                                 "photo late 30",
                                 "no card",
                                 "no focus",
                                 "EdsDownload code 0x2",
                                 "EdsSendCommand skip 3 code 0x80",
                                 "EdsGetChildAtIndex code 0x2",
                                 "EdsOpenSession code 0x61",
                                 "EdsGetCameraList code 0x80"};
        while (walking) {
            booth_.play(scripts[random() % std::size(scripts)]);
            std::this_thread::sleep_for(2ms);
        }
    });
    std::vector<std::thread> walkers;
    for (unsigned seed = 1; seed <= 4; ++seed)
        walkers.emplace_back(walk, seed);
    // The walkers end by themselves after their 400 steps; only then is `walking` cleared, so the
    // trouble lasts as long as they do.
    for (std::thread &walker : walkers)
        walker.join();
    walking = false;
    trouble.join();
    // The last script may have pulled the cable. The shutdown makes the init in open() answer 0
    // and not 2.
    booth_.play("plug");
    bridge_edsdk_shutdown();
    open();
    // How many shots the walkers took differs from run to run, so the number isn't checked.
    EXPECT_TRUE(shoot().starts_with("shot "));
    bridge_edsdk_shutdown();
}
