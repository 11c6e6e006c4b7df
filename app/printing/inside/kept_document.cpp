/*
 * Derives where a print's kept document lies from the path of the history's own pictures, and
 * compares its SHA-256 with the one in the job's record.
 */
#include "printing/inside/kept_document.h"

#include "platform/file_digest/file_digest.h"

#include <QFileInfo>

QString keptDocument(const PrintHistoryStore &store, const PrintJob &job) {
    const QString beside = store.sourcePath(job.documentAsset);
    return beside.isEmpty() ? QString() : QFileInfo(beside).path() + "/../documents/" + job.documentAsset;
}

void checkKeptDocument(const QString &document, const PrintJob &job) {
    if (job.documentAsset.isEmpty()) return;
    const QByteArray digest = sha256OfFile(document);
    // An empty digest counts as a failure of its own, so it can't match a record whose hash is
    // empty too.
    if (digest.isEmpty() || QString::fromLatin1(digest) != job.documentSha256)
        throw Problem("最终打印文件缺失或校验失败，已阻止补打。请重新生成成片");
}
