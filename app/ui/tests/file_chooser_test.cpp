/*
 * Tries the file chooser in a window, its model without one, and the reading of the mount table.
 * The window tests live in a temporary home folder: they fill it with photos, call ask() to build
 * a page whose chooser opens at once, click on items by their object names and read what was
 * chosen with answer(). The model and the mount table are called directly.
 */
#include "base/files.h"
#include "testing/page.h"
#include "testing/wait.h"
#include "ui/file_chooser_model.h"
#include "ui/thumbnail_provider.h"

#include <QDateTime>
#include <QDir>
#include <QPainter>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class FileChooserTest : public testing::Test {
protected:
    // HOME has to be set before the chooser is asked, since the tests expect to find 婚礼照片 in the
    // first folder it shows.
    FileChooserTest() {
        qputenv("HOME", home.path().toUtf8());
        QDir(home.path()).mkpath("婚礼照片/精选");
    }
    ~FileChooserTest() override { qputenv("HOME", oldHome); }

    QString path(const QString &name) const { return home.filePath(name); }

    // `minutesOld` gives the file its age and the picture its hue, such as 10 * 37 % 360 = 10. The
    // time is set after saving, because writing the picture would set it to now.
    void photo(const QString &name, int minutesOld) {
        QImage picture(900, 600, QImage::Format_RGB32);
        picture.fill(QColor::fromHsv(minutesOld * 37 % 360, 120, 210));
        QPainter(&picture).fillRect(300, 150, 300, 450, QColor("#F3DCCB"));
        picture.save(path(name));
        QFile file(path(name));
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        file.setFileTime(QDateTime::currentDateTime().addSecs(-60 * minutesOld), QFile::FileModificationTime);
    }

    // A page with a chooser that is asked at once.
    void ask(const QByteArray &properties, QSize size = {1280, 800}) {
        view.engine()->addImportPath("qrc:/qt/qml");
        // The engine owns the provider from here on. The thumbnails go into the temporary home and
        // vanish with it.
        view.engine()->addImageProvider(ThumbnailProvider::name, new ThumbnailProvider(path(".thumbnails")));
        page::showTexts(*view.engine(), "zh-CN");
        QQmlComponent component(view.engine());
        component.setData("import QtQuick\nimport Kiosk.Ui\n"
                          "Item { id: page; property var paths: []; function ask() { chooser.ask() }\n"
                          "FileChooser { id: chooser; onChosen: paths => page.paths = paths; " +
                              properties + " } }",
                          {});
        page = qobject_cast<QQuickItem *>(component.create());
        ASSERT_TRUE(page) << component.errorString().toStdString();
        page->setParentItem(view.contentItem());
        page->setParent(&view);
        view.resize(size);
        view.show();
        QMetaObject::invokeMethod(page, "ask");
    }
    QStringList answer() const { return page->property("paths").toStringList(); }

    // Read before the constructor's body changes HOME, so that the destructor can put the old
    // value back.
    const QByteArray oldHome = qgetenv("HOME");
    QTemporaryDir home;
    QQuickView view;
    QQuickItem *page = nullptr;
};

} // namespace

TEST_F(FileChooserTest, GivesAllPhotosThatWereTapped) {
    // IMG_1000 is the newest and IMG_1029, 29 minutes old, the oldest, so the order of the names
    // is the reverse of the order in time.
    for (int i = 0; i < 30; ++i)
        photo(QString("婚礼照片/IMG_%1.jpg").arg(1000 + i), i);
    writeSynced(path("婚礼照片/notes.txt"), "no photo");
    ask(R"(title: "选择照片"; wanted: FileChooserModel.Files; endings: ["jpg", "png"])");
    ASSERT_TRUE(page::click(view, "file-婚礼照片"));
    ASSERT_TRUE(page::click(view, "file-IMG_1002.jpg"));
    ASSERT_TRUE(page::click(view, "file-IMG_1000.jpg"));
    // Waits for thumbnails so that the saved picture shows some. count() includes . and .., so
    // more than 10 means at least nine entries.
    EXPECT_TRUE(waitFor([&] { return QDir(path(".thumbnails")).count() > 10; }));
    EXPECT_TRUE(page::savePicture(view, "file_chooser"));
    ASSERT_TRUE(page::click(view, "chooseFiles"));
    // In the order of the taps, not of names or times.
    EXPECT_EQ(answer(), (QStringList{path("婚礼照片/IMG_1002.jpg"), path("婚礼照片/IMG_1000.jpg")}));

    // The second question opens in the folder of the first, so no folder is clicked. All 30 photos
    // are taken and one tap puts IMG_1000 back, which leaves 29.
    QMetaObject::invokeMethod(page, "ask");
    ASSERT_TRUE(page::click(view, "chooseAllFiles"));
    ASSERT_TRUE(page::click(view, "file-IMG_1000.jpg")); // all but the newest
    ASSERT_TRUE(page::click(view, "chooseFiles"));
    EXPECT_EQ(answer().size(), 29);
    EXPECT_EQ(answer().first(), path("婚礼照片/IMG_1029.jpg")) << "the oldest, as they were taken";
    EXPECT_EQ(answer().last(), path("婚礼照片/IMG_1001.jpg"));
    EXPECT_FALSE(answer().contains(path("婚礼照片/notes.txt")));
}

TEST_F(FileChooserTest, GivesAFolder) {
    ask(R"(title: "选择文件夹"; wanted: FileChooserModel.Folder)", {640, 900});
    ASSERT_TRUE(page::click(view, "file-婚礼照片"));
    ASSERT_TRUE(page::click(view, "file-精选"));
    ASSERT_TRUE(page::placeOf(view, "noFiles"));
    ASSERT_TRUE(page::click(view, "folderUp"));
    ASSERT_TRUE(page::placeOf(view, "file-精选"));
    EXPECT_TRUE(page::savePicture(view, "file_chooser_folder"));
    // The answer is the folder that stands open, here 婚礼照片 after the way up from 精选, which was
    // empty.
    ASSERT_TRUE(page::click(view, "chooseFiles"));
    EXPECT_EQ(answer(), QStringList{path("婚礼照片")});
}

TEST(FileChooserModel, NamesANewFile) {
    const QTemporaryDir folder;
    writeSynced(folder.filePath("old.json"), "{}");
    FileChooserModel model;
    model.setProperty("wanted", FileChooserModel::NewFile);
    model.setProperty("endings", QStringList{"json"});
    model.enter(folder.path());
    ASSERT_TRUE(waitFor([&] { return model.count() == 1; }));
    // Blanks around a name are cut off and the ending is added unless it is there in any case.
    // "OLD" becomes OLD.json and is said to replace old.json, so case doesn't count there either.
    // An empty name, one that leads out of the folder and one that begins with a dot give no
    // answer.
    const struct {
        const char *typed, *file;
        bool replaces;
    } cases[] = {{" new ", "new.json", false}, {"new.JSON", "new.JSON", false},
                 {"old", "old.json", true},    {"OLD", "OLD.json", true},
                 {"", nullptr, false},         {"../old", nullptr, false},
                 {".hidden", nullptr, false}};
    for (const auto &[typed, file, replaces] : cases) {
        model.setFileName(typed);
        EXPECT_EQ(model.answer(), file ? QStringList{folder.filePath(file)} : QStringList()) << typed;
        EXPECT_EQ(model.replaces(), replaces) << typed;
    }
    model.tap(0);
    EXPECT_EQ(model.fileName(), "old.json");
    // old.json was tapped in the first folder, and no event is handled between enter() and the
    // check: an answer now could join a name to the wrong folder.
    model.enter(QDir::rootPath());
    EXPECT_EQ(model.answer(), QStringList()) << "not the folder that is left";
}

TEST_F(FileChooserTest, ScriptsAnswerForPeople) {
    // The paths are parted by colons and come back without a click; these two files don't even
    // exist. The variable is removed right after asking, so that later tests meet the real
    // chooser.
    qputenv("BOOTH_CHOOSE", "/a/one.jpg:/a/two.jpg");
    ask(R"(title: "选择照片"; wanted: FileChooserModel.Files)");
    qunsetenv("BOOTH_CHOOSE");
    EXPECT_EQ(answer(), (QStringList{"/a/one.jpg", "/a/two.jpg"}));
}

TEST(PluggedDisks, AreFoundInTheTableOfMounts) {
    // The second line holds the table's own escape for a blank. The last holds the three plain
    // UTF-8 bytes of 婚, which must pass unchanged. /run itself is no plugged disk.
    EXPECT_EQ(pluggedDisks("/dev/sda1 / ext4 rw 0 0\n"
                           "/dev/sdb1 /media/booth/MY\\040STICK vfat rw 0 0\n"
                           "tmpfs /run tmpfs rw 0 0\n"
                           "/dev/sdc1 /run/media/booth/\345\251\232 exfat rw 0 0\n"),
              (QStringList{"/media/booth/MY STICK", "/run/media/booth/婚"}));
    const QByteArray mounts = "/dev/sda1 / ext4 rw 0 0\n/dev/sdb1 /mnt/photos ext4 rw 0 0\n";
    EXPECT_EQ(diskOf("/mnt/photos/a.jpg", mounts), "/mnt/photos");
    EXPECT_EQ(diskOf("/mnt/photos2/a.jpg", mounts), "/");
}
