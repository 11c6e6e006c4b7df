/*
 * These tests follow a font from its JSON entry or imported file to a family name that Qt can draw
 * with. Shipped fonts resolve only once prewarmFonts has finished. Imported ones live as numbered
 * files in a folder, so a new catalog on that folder must find them again.
 */
#include "templates/font_catalog.h"

#include "base/files.h"
#include "base/wait.h"
#include "platform/app_paths/app_paths.h"
#include "templates/font_licences.h"

#include <QFontDatabase>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(FontCatalog, KnowsTheFontsThatShip) {
    FontCatalog fonts;
    EXPECT_EQ(fonts.resolveFamily("LXGW WenKai"), std::nullopt); // not before it can be drawn
    async::wait(fonts.prewarmFonts());
    EXPECT_EQ(fonts.registeredFonts().size(), 4);
    EXPECT_EQ(fonts.resolveFamily("LXGW WenKai"), "LXGW WenKai");
    EXPECT_EQ(fonts.resolveFamily("gone"), std::nullopt);
    EXPECT_TRUE(fontLicences(fonts.allFonts()).contains("SIL OPEN FONT LICENSE"));
}

TEST(FontCatalog, RefusesUnclearEntries) {
    const char *entry = R"({"number": %1, "family": "%2", "fileName": "%3"})";
    const auto read = [&](int number, const char *family, const char *file) {
        // The first arg fills %1, the lowest marker left, and the second fills %2 and %3 in one
        // pass. Entry 7 with family A is the fixed neighbour that the second entry can clash with.
        const QString first = QString(entry).arg(7).arg("A", "a.ttf"),
                      second = QString(entry).arg(number).arg(family, file);
        return fontsFromJson(QString(R"({"fonts": [%1, %2]})").arg(first, second).toUtf8());
    };
    EXPECT_EQ(read(3, "B", "b.otf").first().family, "B");
    // From here each call spoils one thing: a number or family already taken, number 0, a path
    // that climbs out, a foreign ending, broken JSON.
    EXPECT_THROW(read(7, "B", "b.otf"), std::runtime_error);
    EXPECT_THROW(read(8, "A", "b.otf"), std::runtime_error);
    EXPECT_THROW(read(0, "B", "b.otf"), std::runtime_error);
    EXPECT_THROW(read(8, "B", "../b.otf"), std::runtime_error);
    EXPECT_THROW(read(8, "B", "b.exe"), std::runtime_error);
    EXPECT_THROW(fontsFromJson("{"), std::runtime_error);
}

TEST(FontCatalog, KeepsImportedFontsApart) {
    const QTemporaryDir folder;
    const QString ours = AppPaths::shipped("assets/fonts/DancingScript-Regular.otf");
    const QByteArray bytes = readFile(ours);
    const QString broken = folder.filePath("half.ttf"), copy = folder.filePath("My Font (Bold).OTF");
    replaceFile(broken, bytes.first(bytes.size() / 2));
    replaceFile(copy, bytes);
    const QString imported = folder.filePath("imported");
    {
        FontCatalog fonts(imported);
        // Both copies are accepted although their bytes are equal. They get 1000 and 1002, so
        // exactly one of the two refused files has used up a number.
        const FontImport result = async::wait(fonts.importFonts({copy, broken, "/etc/hostname", copy}));
        EXPECT_EQ(result.count, 2);
        EXPECT_EQ(result.refused.size(), 2);
        EXPECT_EQ(fontDisplayName(*fonts.find("imported_1000")), "My Font (Bold)");
        EXPECT_TRUE(QFontDatabase::hasFamily("imported_1002")); // a number that was tried is never given again
    }
    // The first catalog is gone by now, so this one can know the imported fonts only from what was
    // left in the folder.
    FontCatalog fonts(imported);
    async::wait(fonts.prewarmFonts());
    EXPECT_EQ(fonts.resolveFamily("imported_1000"), "imported_1000");
    async::wait(fonts.deleteImportedFont(1000));
    EXPECT_EQ(fonts.resolveFamily("imported_1000"), std::nullopt);
    EXPECT_FALSE(QFile::exists(imported + "/1000.My_Font_(Bold).otf"));
    // Deleting goes by number: the twin with the same name and bytes stays.
    EXPECT_TRUE(QFile::exists(imported + "/1002.My_Font_(Bold).otf"));
}
