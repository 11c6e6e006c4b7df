/*
 * Registers one installed font under its own name and under another, and tells by the width of a
 * word which font Qt really draws.
 */
#include "platform/font_registry/font_registry.h"

#include <QFontDatabase>
#include <QFontMetricsF>
#include <gtest/gtest.h>

TEST(FontRegistry, DrawsAFontUnderTheNameItIsGiven) {
    const QString file = "/usr/share/fonts/opentype/dancingscript/DancingScript-Regular.otf";
    const auto widthIn = [](const QString &family) {
        QFont font(family);
        font.setPixelSize(40);
        return QFontMetricsF(font).horizontalAdvance("Wedding");
    };
    ASSERT_TRUE(registerFont(file, "Dancing Script"));
    const double original = widthIn("Dancing Script");
    // An unknown family falls back to some other font, so the widths must differ until the name is
    // registered.
    ASSERT_NE(widthIn("婚礼体"), original);
    ASSERT_TRUE(registerFont(file, "婚礼体"));
    EXPECT_EQ(widthIn("婚礼体"), original);
    EXPECT_EQ(widthIn("Dancing Script"), original);

    EXPECT_FALSE(registerFont("/etc/passwd", "婚礼"));
    EXPECT_FALSE(registerFont("/missing", "婚礼"));
}
