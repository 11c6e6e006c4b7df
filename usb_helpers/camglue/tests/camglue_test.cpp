#include "platform/fake_eos_camera/tests/eos_on_usb.h"
#include "usb_helpers/camglue/camglue.h"

#include <QImage>
#include <gtest/gtest.h>

namespace {

QImage picture(int32_t (*take)(void **, size_t *)) {
    void *data = nullptr;
    size_t size = 0;
    EXPECT_EQ(take(&data, &size), 0) << gp2_last_error();
    const QImage taken = QImage::fromData(static_cast<const uchar *>(data), int(size));
    gp2_free_buffer(data);
    return taken;
}

} // namespace

TEST(Camglue, DrivesACameraThatLibgphoto2Knows) {
    const EosOnUsb eos;
    char text[200];
    int32_t count = 0;
    EXPECT_EQ(gp2_camera_open(0), -1);
    EXPECT_STREQ(gp2_last_error(), "camera index out of range");
    ASSERT_EQ(gp2_detect(0, text, sizeof text, &count), 1) << gp2_last_error();
    EXPECT_EQ(count, 1);
    EXPECT_TRUE(std::string(text).ends_with("\x1Fusb:001,002\n")) << text;
    ASSERT_EQ(gp2_camera_open(0), 0) << gp2_last_error();

    EXPECT_GT(picture(gp2_capture_preview).width(), 0);
    EXPECT_EQ(gp2_set_config("iso", "400"), 0) << gp2_last_error();
    EXPECT_EQ(gp2_get_config("iso", text, sizeof text), 0) << gp2_last_error();
    EXPECT_STREQ(text, "400");
    EXPECT_EQ(gp2_get_config("iso", text, 3), 0);
    EXPECT_STREQ(text, "40");
    EXPECT_EQ(gp2_get_config("nonsense", text, sizeof text), -1);
    EXPECT_TRUE(std::string(gp2_last_error()).starts_with("gp_widget_get_child_by_name failed (gp ret=-"));
    EXPECT_EQ(picture(gp2_capture).width(), 3000);

    gp2_close();
    EXPECT_EQ(gp2_get_config("iso", text, sizeof text), -1);
}
