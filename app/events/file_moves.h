#pragma once

#include <QList>
#include <QStringList>

// Moves photos so that each of them lies whole at one of its two places at every moment, whenever the power fails.
// Blocking: call it in a worker.

struct FileMove {
    QString from, to;
};

struct FileMoveProblem {
    QString file; // where it still lies
    QString text;
};

// On one disk they are renamed; to another they are copied, synced and compared before the first copy goes. Nothing is
// ever replaced, except a half copy that an earlier run left behind. Copies leave `reserve` bytes free on their disk;
// hard links stay links.
QList<FileMoveProblem> moveFiles(const QList<FileMove> &moves, qint64 reserve = 0);

// With those above it, so that they survive a power cut. Throws.
void makeFolderSynced(const QString &folder);
