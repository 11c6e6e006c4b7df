#pragma once

#include "base/chain.h"
#include "core/app_config.h"
#include "photos/photo_number_allocator.h"
#include "photos/photo_records.h"

// Where a batch's photos came from: the booth's guests, a photographer beside it, the cloud, or a finished print that
// was imported. Each source has its own prefix.
enum class PhotoSource { Desktop, Photographer, Cloud, Composed };
QString photoSourceKey(PhotoSource source);
PhotoSource photoSourceFromKey(const QString &key); // Desktop for what it doesn't know

// One photo of a batch: its event and that one's folder, the batch, and its place in it, from 1.
struct PhotoPlace {
    QString folder; // empty: its disk doesn't answer
    QString eventId;
    BatchId batch;
    int index = 1;
    PhotoSource source = PhotoSource::Desktop; // counts where the batch's record names none
};

// Ties numbers to photos. A number, once given, is kept in the record of the photo's batch; asking again gives the
// same one, also while the disk with that record fails or hangs. Failures have a message for the operator.
class PhotoNumbering {
public:
    // `photoRoots` names the folders that hold folders of events, for the case that the file of numbers is lost.
    PhotoNumbering(const QString &dataFolder, AppConfig &config, std::function<QStringList()> photoRoots,
                   std::chrono::milliseconds diskPatience = std::chrono::seconds(10));

    QCoro::Task<> readAhead(); // at the start, so that the first photo doesn't wait for all that came before it

    struct Numbers {
        QString number;       // for the file's name
        QString sourceNumber; // of the photo behind it
    };
    QCoro::Task<Numbers> numberOf(PhotoPlace place, PhotoKind kind, QString originalName = {});

    // Gives the photo a number of its place's source, or keeps the given one. The batch's record as it stands then.
    QCoro::Task<BatchRecord> assign(PhotoPlace place, QString originalName = {}, std::optional<PhotoNumber> given = {});

    // The number of the batch's print. A print that already carries one keeps it; the first photo gets it too.
    struct PrintNumbers : Numbers {
        std::optional<PhotoNumber> print; // for the mark inside the picture; not known of the oldest batches
    };
    QCoro::Task<PrintNumbers> numberOfPrint(PhotoPlace place, QByteArray picture);

    // Adds to the batch's record what else is known about it.
    QCoro::Task<> addFacts(PhotoPlace place, QJsonObject facts);

    // For pictures without a batch. What is made from `source` gets a number of its own, whatever the picture behind it
    // carries; without a source it is that of the picture itself, if it is of this event.
    QCoro::Task<PhotoNumber> numberOfPicture(QByteArray picture, QString eventId, QString source = {});

    // For a set of photos that will become one print.
    QCoro::Task<PhotoNumber> numberOfSet(QString setId, QString eventId);

private:
    template <class Work>
    auto run(QString folder, Work work) -> QCoro::Task<std::invoke_result_t<Work, const PhotoNumberPrefixes &>>;
    template <class Work>
    auto runFor(PhotoPlace place, Work work)
        -> QCoro::Task<std::invoke_result_t<Work, const PhotoPlace &, const PhotoNumberPrefixes &>>;

    QStringList lastRoots(); // from any thread

    AppConfig &config_;
    std::function<QStringList()> photoRoots_;
    QMutex rootsMutex_;
    QStringList roots_; // as they were at the last request
    PhotoNumberAllocator allocator_;
    std::chrono::milliseconds diskPatience_;
    async::Chains turns_;          // by folder: a batch's record is read, changed and written as a whole
    QSet<QString> partialRecords_; // which could not be read or written for a moment, and lack a photo
};
