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
    found.sort();
    return found;
}

} // namespace

// A text that a page asks for and a language lacks would appear in Chinese, or as its bare key.
TEST(Texts, EveryLanguageHasEveryTextOfThePages) {
    static const QRegularExpression use(R"re((?:Texts\.get|\btext|localizedText)\(\s*"([a-z0-9]+(?:_[a-z0-9]+)+)")re");
    QStringList used;
    QDirIterator files(AppPaths::shipped("app"), {"*.qml", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        if (files.next().contains("/tests/")) continue;
        QFile file(files.filePath());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        for (const auto &match : use.globalMatch(QString(file.readAll())))
            used << match.captured(1);
    }
    ASSERT_GT(used.size(), 20);

    const QVariantMap chinese = readLanguageFile(AppPaths::shipped("lib/l10n/app_zh_CN.arb"));
    for (const char *language : {"zh_CN", "zh_TW", "en_US"}) {
        const QVariantMap table =
            readLanguageFile(AppPaths::shipped(QStringLiteral("lib/l10n/app_%1.arb").arg(language)));
        EXPECT_EQ(table.keys(), chinese.keys()) << language;
        for (const QString &key : used)
            EXPECT_TRUE(table.contains(key)) << language << " lacks " << key.toStdString();
        for (const QString &key : table.keys())
            EXPECT_EQ(places(table[key].toString()), places(chinese[key].toString())) << language << key.toStdString();
    }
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
