/*
 * Checks the shipped text tables and the pages that use them. The first test reads each Chinese
 * table and its two sister tables, found by swapping the language code in the path, and gathers
 * every Chinese key in one map. It then searches the sources for keys and looks them up in that
 * map, so the tables must be read first. The second test searches the QML files for a text style.
 */
#include "core/localized_texts.h"
#include "platform/app_paths/app_paths.h"

#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>
#include <gtest/gtest.h>

namespace {

QStringList places(const QString &text) {
    static const QRegularExpression place(R"(\{\w+\})");
    QStringList found;
    for (const auto &match : place.globalMatch(text))
        found << match.captured();
    // Sorted, because a translation may put its placeholders in another order: "{b} {a}" and "{a}
    // {b}" give equal lists, while a missing or doubled placeholder makes them differ.
    found.sort();
    return found;
}

} // namespace

// What a page asks for and no table has would appear as its bare key; what a language lacks, in Chinese.
TEST(Texts, EveryLanguageHasEveryTextOfThePages) {
    const QString folder = AppPaths::shipped("lib/l10n");
    QMap<QString, QString> owners; // the table of each text
    QDirIterator tables(folder, {"app_zh_CN.arb"}, QDir::Files, QDirIterator::Subdirectories);
    while (tables.hasNext()) {
        const QString original = tables.next();
        const QVariantMap chinese = readTextTable(original);
        for (const QString &key : chinese.keys()) {
            EXPECT_FALSE(owners.contains(key))
                << key.toStdString() << " stands in two tables, also in " << owners[key].toStdString();
            owners[key] = original;
        }
        for (const char *language : {"zh_TW", "en_US"}) {
            const QVariantMap table = readTextTable(QString(original).replace("zh_CN", language));
            // QVariantMap sorts its keys, so the order of the lines in a table doesn't matter
            // here.
            EXPECT_EQ(table.keys(), chinese.keys()) << language << " beside " << original.toStdString();
            for (const QString &key : table.keys())
                EXPECT_EQ(places(table[key].toString()), places(chinese[key].toString()))
                    << language << " " << key.toStdString();
        }
    }

    // A key needs at least one underscore to be found. In Texts.get("ai_tpl_begin", "x") the
    // second group is ai_tpl_begin and the third is the comma with the quote after it, which shows
    // a text written beside its key.
    static const QRegularExpression use(
        R"re((Texts\.get|\btext|tellGuests|\bfail)\(\s*"([a-z0-9]+(?:_[a-z0-9]+)+)"\s*(,\s*")?)re");
    int used = 0;
    QDirIterator files(AppPaths::shipped("app"), {"*.qml", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        if (files.next().contains("/tests/")) continue;
        QFile file(files.filePath());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        for (const auto &match : use.globalMatch(QString(file.readAll()))) {
            ++used;
            EXPECT_TRUE(owners.contains(match.captured(2)))
                << files.fileName().toStdString() << ": no table has " << match.captured(2).toStdString();
            EXPECT_TRUE(match.captured(3).isEmpty()) << files.fileName().toStdString() << ": the text of "
                                                     << match.captured(2).toStdString() << " stands in its table only";
        }
    }
    // Without this the test would also pass if the folder or the pattern found nothing.
    EXPECT_GT(used, 100);
}

// Qt 6.4 writes past its memory when it draws an emoji with a text style; ShadowText is the way.
TEST(Texts, NoneIsDrawnWithAStyle) {
    QDirIterator files(AppPaths::shipped("app"), {"*.qml"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        QFile file(files.next());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        EXPECT_FALSE(file.readAll().contains(" style: Text.")) << file.fileName().toStdString();
    }
}
