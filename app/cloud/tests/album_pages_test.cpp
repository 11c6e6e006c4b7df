/*
 * Feeds one hostile name through the event page as title and photo name, then reads the finished
 * HTML back the way a browser would. The title must come out as text, and the JSON block must
 * parse to the very same strings.
 */
#include "cloud/album/album_pages.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <gtest/gtest.h>

// What people have typed arrives on the phones as it is, and is never taken for a part of the page.
TEST(AlbumPages, SurviveWhatPeopleType) {
    // It holds what could end the script block, look like a placeholder, close a JSON string or,
    // with the last backslash, escape the quote after it.
    const QString nasty = "</script><script>alert('{{data}}')</script> \"小明\" & {{title}}\\";
    const AlbumSession session{"20260501_193000", {{2026, 5, 1}, {19, 30}}, {{PhotoKind::Composed, nasty + ".jpg"}}};
    const QString page = QString::fromUtf8(albumEventPage(nasty, {session}, "/"));

    // The data match stops at the first closing script tag, so a name written there unescaped
    // would cut the JSON short and leave an empty object.
    const QRegularExpression title("<title>(.*)</title>"), data(R"(<script type="application/json".*?>(.*?)</script>)");
    // HTML escaping leaves braces alone. They are encoded as well, so that no placeholder can be
    // found inside a name.
    EXPECT_EQ(title.match(page).captured(1), nasty.toHtmlEscaped().replace('{', "&#123;") + " · 云相册");
    const QJsonObject album = QJsonDocument::fromJson(data.match(page).captured(1).toUtf8()).object();
    EXPECT_EQ(album["title"].toString(), nasty);
    EXPECT_EQ(album["sessions"][0]["photos"][0][1].toString(), nasty + ".jpg");
    EXPECT_EQ(album["sessions"][0]["time"].toString(), "2026-05-01 19:30");

    EXPECT_FALSE(page.contains("href=\"photos.css\"")) << "all of it in one file";
    EXPECT_TRUE(page.contains("class PictureLoader"));
}
