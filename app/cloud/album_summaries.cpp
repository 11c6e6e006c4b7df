/*
 * Turns ids into the paths and addresses that guests open, and upload tasks into one state. The
 * path functions percent-encode the id, and albumAddressOptions() puts such a path behind each
 * base address of the booth, while the cloud's link comes in whole.
 */
#include "cloud/album_summaries.h"

static QString segment(const QString &name) { return QString::fromLatin1(QUrl::toPercentEncoding(name)); }

QList<AlbumAddressOption> albumAddressOptions(const QUrl &cloud, const AlbumReach &reach, const QString &path) {
    QList<AlbumAddressOption> options;
    if (!cloud.isEmpty()) options << AlbumAddressOption{"cloud", {}, cloud.toString(QUrl::FullyEncoded)};
    if (!reach.publicUrl.isEmpty()) options << AlbumAddressOption{"public", {}, reach.publicUrl + path};
    for (const QString &host : reach.lanAddresses)
        options << AlbumAddressOption{"venue", host, QStringLiteral("http://%1:%2").arg(host).arg(reach.port) + path};
    return options;
}

QString eventAlbumPath(const QString &eventId) { return "/a/" + segment(eventId); }

QString sessionAlbumName(const QString &eventId, const QString &batch) {
    return eventId.isEmpty() ? batch : eventId + "~" + batch;
}

QString sessionAlbumPath(const QString &eventId, const QString &batch) {
    return "/e/" + segment(sessionAlbumName(eventId, batch));
}

void UploadTally::add(const UploadTask &task) {
    if (task.isGone) return;
    ++all_;
    done_ += task.status == UploadStatus::Success;
    broken_ += task.status == UploadStatus::Failed || task.status == UploadStatus::Paused;
    progress_ += task.progress;
}

// The order of the tests decides: two done and one failed give "partial", but one failed and two
// still running give "uploading". Progress is the mean over the tasks, and the early return keeps
// an empty tally from dividing by zero.
EventUploadSummary UploadTally::summary() const {
    if (all_ == 0) return {};
    const char *state = done_ == all_              ? "success"
                        : broken_ == all_          ? "failed"
                        : done_ > 0 && broken_ > 0 ? "partial"
                                                   : "uploading";
    return {state, progress_ / all_};
}
