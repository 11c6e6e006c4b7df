/*
 * Builds test data on disk: a few drawn pictures, and under them many prints with the files that
 * belong to each. The constructor does all the work: it draws the pictures, adds the events to the
 * booth, then fills the events' folders in parallel through fill(). Pictures have to come first,
 * because fill() links to them. File names, times and print counts follow from a print's index, so
 * tests can name a print in advance.
 */
#pragma once

#include "base/json.h"
#include "photos/tests/booth.h"

#include <QDir>
#include <QPainter>
#include <QtConcurrent>
#include <unistd.h>

// Fills a booth's folders as years of weddings would: with prints, the photos behind them, and some files of the first
// releases. Pictures are few, and linked under many names.
class Archive {
public:
    Archive(Booth &booth, int events, int prints, int shots) : booth_(booth), shots_(shots) {
        makePictures(booth.folder + "/archive-pictures");
        QList<std::pair<Event, int>> parts;
        // The division drops the rest: 50 prints for 2 events make 25 each, but 10 for 3 make 9 in
        // all. The booth gets its events one after another, before the threads start.
        for (int i = 0; i < events; ++i)
            parts << std::pair(booth.add(QStringLiteral("第 %1 场婚礼").arg(i + 1)), prints / events);
        for (const auto &[event, count] : parts)
            events_ << event;
        const QString root = booth.folders.roots().first();
        QtConcurrent::blockingMap(parts, [&](const auto &part) { fill(root, part.first, part.second); });
    }

    const QList<Event> &events() const { return events_; }

private:
    static constexpr int pictureCount = 12; // a file system allows some ten thousand names for one file

    void makePictures(const QString &folder) {
        QDir().mkpath(folder);
        QList<int> numbers;
        // Makes 48 pictures: the even numbers become 24 prints, the odd ones 24 photos. With
        // 50,000 prints in 100 events, a print picture ends up with about 4,100 names.
        for (int i = 0; i < pictureCount * 4; ++i)
            numbers << i;
        QtConcurrent::blockingMap(numbers, [&](int number) {
            const bool isPrint = number % 2 == 0;
            QImage picture(isPrint ? QSize(1200, 1800) : QSize(3000, 2000), QImage::Format_RGB32);
            picture.fill(QColor::fromHsv(number * 360 / (pictureCount * 4), 60, 235));
            QPainter painter(&picture);
            painter.setBrush(QColor::fromHsv(number * 53 % 360, 120, 200));
            // Draws two by two shapes. On a print, 1200 wide, they start at x = 90 and 570 and at
            // y = 200 and 1000.
            for (int face = 0; face < 4; ++face)
                painter.drawEllipse(
                    QRect(picture.width() / 5 * (face % 2 * 2 + 1) - 150, 200 + face / 2 * 800, 600, 700));
            painter.end();
            picture.save(pictureOf(folder, isPrint, number / 2), "JPEG", 90);
        });
        pictures_ = folder;
    }
    static QString pictureOf(const QString &folder, bool isPrint, int number) {
        return folder + (isPrint ? "/print-" : "/photo-") + QString::number(number % (pictureCount * 2)) + ".jpg";
    }

    static void write(const QString &path, const QByteArray &content) {
        QFile file(path);
        if (!file.open(QIODevice::WriteOnly)) throw std::runtime_error("can't write " + path.toStdString());
        file.write(content);
    }
    void link(bool isPrint, int number, const QString &path) const {
        const QByteArray from = QFile::encodeName(pictureOf(pictures_, isPrint, number)), to = QFile::encodeName(path);
        // A hard link takes no space for the picture. Where the file system refuses one, a real
        // copy does the same for the reader.
        if (::link(from.constData(), to.constData()) != 0) QFile::copy(QFile::decodeName(from), path);
    }

    void fill(const QString &root, const Event &event, int prints) const {
        const QString folder = root + "/" + eventFolderName({event.id, event.name});
        const QString composites = event.compositeFolder + "/" + sha256Hex(event.id);
        // All folders are made up front, since write() and link() make none.
        for (const QString &place : {folder + "/原图", folder + "/合成图", composites})
            QDir().mkpath(place + "/.photo-info");
        QDir().mkpath(folder + "/.batches");
        writeEventManifest(folder, {event.id, event.name});
        writeEventManifest(composites, {event.id, {}});
        const QDateTime start({2024, 5, 1}, {10, 0});
        for (int i = 0; i < prints; ++i) {
            // Prints are three minutes apart, so each has a time of its own within the event, and
            // its batch is named after that time.
            const qint64 time = start.addSecs(i * 180 + event.id.size()).toMSecsSinceEpoch();
            // Such a print is a picture alone, with event and time in its name and no info, record
            // or shots. Its photo numbers are left out: with 4 shots, i = 24 would have had D0097
            // to D0100.
            if (i % 25 == 24) { // from the first releases
                link(true, i, QStringLiteral("%1/composite_%2_%3.jpg").arg(event.compositeFolder, event.id).arg(time));
                continue;
            }
            PhotoInfo info;
            info.batch = batchIdOf(QDateTime::fromMSecsSinceEpoch(time));
            info.index = 1;
            BatchRecord record;
            for (int shot = 0; shot < shots_; ++shot) {
                // With 4 shots, i = 5 and shot = 0 give 5 * 4 + 0 + 1 = 21, so D0021.
                const QString number = "D" + QString::number(i * shots_ + shot + 1).rightJustified(4, '0');
                const QString photo = folder + "/原图/" + number + ".jpg";
                info.number = info.sourceNumber = number;
                info.kind = PhotoKind::Original;
                info.index = shot + 1;
                record.setPhoto(shot + 1, {event.id + number, number, {}, {}}, "desktop");
                link(false, i + shot, photo);
                write(photoInfoFile(photo), toJson(info));
            }
            write(batchRecordFile(folder, info.batch), json::compact(record.json()));
            // The print goes by the number of its batch's first photo: D0021 for the photos D0021
            // to D0024.
            info.number = info.sourceNumber = record.sourceNumber(1);
            info.index = 1;
            info.kind = PhotoKind::Composed;
            const QString copy = folder + "/合成图/" + info.number + ".jpg",
                          print = composites + "/" + info.number + ".jpg";
            link(true, i, copy);
            write(photoInfoFile(copy), toJson(info));
            // The same info goes on to the second file, so the kind set for the copy is cleared
            // before the event's own fields are added.
            info.kind = {};
            info.isEventComposite = true;
            info.eventId = event.id;
            info.groupFolder = folder;
            info.templateId = "tpl-001";
            info.printNumber = info.number;
            info.capturedAt = time;
            write(photoInfoFile(print), toJson(info));
            write(print + ".groupdir", (folder + "\n" + info.batch).toUtf8());
            // Every third print has no count: i = 0 has none, i = 1 has 2, i = 2 has 3, i = 3 has
            // none again.
            if (i % 3 != 0) write(print + ".printed", QByteArray::number(i % 4 + 1));
            // The picture comes last, when its info, its batch and its count already lie beside
            // it.
            link(true, i, print);
        }
    }

    Booth &booth_;
    const int shots_;
    QString pictures_;
    QList<Event> events_;
};
