#pragma once

#include "base/chain.h"
#include "photos/photo_names.h"
#include "platform/preferences/preferences_store.h"

// Which print jobs belong to a photographer's print.
struct PrintReference {
    QString eventId;
    QString sessionRef;
    std::optional<QString> photoId; // an empty one counts as known
    QString sourceNumber, photoNumber;
    bool operator==(const PrintReference &) const = default;
};

// Which batch a finished print came from.
struct GroupReference {
    QString folder;
    BatchId batch;
    bool operator==(const GroupReference &) const = default;
};

// What such files' names add to the photo's.
inline const QStringList sidecarEndings{".printed", ".groupdir", ".printref", ".imported"};

// Facts about a photo that its file can't hold, in small files beside it. What can't be read counts as not there.
class GallerySidecars : public QObject {
    Q_OBJECT

public:
    explicit GallerySidecars(PreferencesStore &preferences) : preferences_(preferences) {}

    // How many copies of each photo were printed. Two additions at once never lose one, and what a disk doesn't take
    // before the program ends is added by countOwed() at the next start, also where it has another path by then: below
    // one of the places.
    QCoro::Task<> addPrintedCount(QString photo, qint64 copies);
    QCoro::Task<> countOwed(QStringList places = {});
    QCoro::Task<bool> setPrintedCount(QString photo, qint64 count); // 0 removes the file. False: its disk refuses

    static std::optional<PrintReference> readPrintReference(const QString &photo);
    static void writePrintReference(const QString &photo, const PrintReference &reference);

    static void markImported(const QString &photo);

    static std::optional<GroupReference> readGroupReference(const QString &photo);
    static void writeGroupReference(const QString &photo, const GroupReference &reference);

signals:
    void countChanged(const QString &photo);

private:
    QCoro::Task<> count(QString owed, QStringList places);
    QCoro::Task<> changeOwed(std::function<void(QStringList &)> edit);

    PreferencesStore &preferences_;
    std::optional<QStringList> owed_; // the copies and the photo of each addition that no disk has yet
    async::Chains counts_;            // by folder: a disk that hangs holds up its own photos only
};
