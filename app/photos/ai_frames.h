#pragma once

#include <QMap>
#include <QString>

// A frame's picture in an AI style, and its file.
struct AiFrame {
    QByteArray picture;
    QString style, path;
    bool operator==(const AiFrame &) const = default;
};
using AiFrames = QMap<QString, AiFrame>; // by the frame's id in the template

// Which frames of a print show such pictures stands in a record beside it, so that they can be changed one by one.
// All of this blocks. Pictures that are gone, were replaced, or lie neither below `roots` nor with the print, are left
// out.
bool hasAiFrames(const QString &print); // a record, whatever is in it
AiFrames readAiFrames(const QString &print, const QStringList &roots);
void writeAiFrames(const QString &print, const AiFrames &frames);
void removeAiFrames(const QString &print);

// Brings a picture that was written elsewhere on the disk to its place, with its frames. Whenever that breaks off, a
// picture has its own frames or none, and what was there before is whole until both are written.
void replacePicture(const QString &written, const QString &place, const AiFrames &frames);

// Where imports keep such pictures: in a folder of their own beside the print.
QString aiFramesFolder(const QString &print);
bool isAiFramesFolder(const QString &name);
