#include "templates/font_catalog.h"

#include "base/wait.h"

#include <gtest/gtest.h>

TEST(FontCatalog, KnowsTheFontsThatShip) {
    FontCatalog fonts;
    EXPECT_EQ(fonts.resolveFamily("LXGW WenKai"), std::nullopt); // not before it can be drawn
    async::wait(fonts.prewarmFonts());
    EXPECT_EQ(fonts.registeredFonts().size(), 4);
    EXPECT_EQ(fonts.resolveFamily("LXGW WenKai"), "LXGW WenKai");
    EXPECT_EQ(fonts.resolveFamily("gone"), std::nullopt);
}

TEST(FontCatalog, RefusesUnclearEntries) {
    const char *entry = R"({"number": %1, "family": "%2", "fileName": "%3"})";
    const auto read = [&](int number, const char *family, const char *file) {
        const QString first = QString(entry).arg(7).arg("A", "a.ttf"),
                      second = QString(entry).arg(number).arg(family, file);
        return fontsFromJson(QString(R"({"fonts": [%1, %2]})").arg(first, second).toUtf8());
    };
    EXPECT_EQ(read(3, "B", "b.otf").first().family, "B");
    EXPECT_THROW(read(7, "B", "b.otf"), std::runtime_error);
    EXPECT_THROW(read(8, "A", "b.otf"), std::runtime_error);
    EXPECT_THROW(read(0, "B", "b.otf"), std::runtime_error);
    EXPECT_THROW(read(8, "B", "../b.otf"), std::runtime_error);
    EXPECT_THROW(read(8, "B", "b.exe"), std::runtime_error);
    EXPECT_THROW(fontsFromJson("{"), std::runtime_error);
}
