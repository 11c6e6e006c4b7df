#pragma once

#include "photos/gallery_sidecars.h"
#include "photos/photo_archive.h"

// A finished print on its way into its event.
struct NewComposite {
    QByteArray content;
    QString eventId;
    QString templateId = {};
    QJsonObject design = {}; // that template, as the print was made on it
    QString folder = {};     // of the event's photos, with the batch; both empty for a picture that has none
    BatchId batch = {};
    QString extension = QStringLiteral(".jpg");
    QString variant = {};     // "ai", or another effect
    AiFrames frames = {};     // of one in AI styles
    QString identityKey = {}; // of an import or a delivery: saving the same one again changes nothing
    bool isImported = false;
    std::optional<PrintReference> jobs = {}; // of a photographer's print
    std::optional<qint64> capturedAt = {};
};

// Keeps an event's finished prints, each under the number of the photos in it. Where an event's own folder can't be
// written, they go to the booth's data, and the operator is told.
class CompositeStore : public QObject {
    Q_OBJECT

public:
    CompositeStore(KnownEvents &events, EventFolders &folders, PhotoNumbering &numbering, const QString &dataFolder)
        : events_(events), folders_(folders), numbering_(numbering), fallback_(dataFolder + "/composites") {}

    // Nothing more is written for such an event.
    bool isDeleted(const QString &eventId) const { return events_.isDeleted(eventId); }

    // The path it got.
    QCoro::Task<QString> save(NewComposite composite);

    // Deletes the batch's earlier prints, except those to keep. Never fails; a disk that hangs keeps them.
    QCoro::Task<> removeBatchComposites(PhotoGroup group, QStringList keep);

    // Somebody else has deleted such a print from the disk.
    void noteRemoved(const QString &eventId, const QString &path) { emit compositeRemoved(eventId, path); }

    // All prints of the event, wherever they are, except on a disk that hangs.
    QCoro::Task<QStringList> compositesOf(QString eventId);

signals:
    void compositeSaved(const QString &eventId, const QString &path);
    void compositeRemoved(const QString &eventId, const QString &path);

private:
    QCoro::Task<QString> saveIn(QString folder, NewComposite composite, PhotoNumbering::PrintNumbers numbers,
                                QDeadlineTimer deadline);
    QCoro::Task<> removeIn(QString folder, PhotoGroup group, QStringList keep);
    QCoro::Task<PhotoNumbering::PrintNumbers> numbersFor(NewComposite composite);
    void checkEvent(const QString &eventId) const;
    QStringList foldersOf(const QString &eventId) const;

    KnownEvents &events_;
    EventFolders &folders_;
    PhotoNumbering &numbering_;
    QString fallback_;
};
