#pragma once

#include <QMap>
#include <QString>

// A frame's picture in an AI style, on the disk.
struct AiFrame {
    QString path, style;
};

// Notes beside a print which of its frames show such pictures, so that they can be changed one by one. Blocking.
void writeAiFrames(const QString &print, const QMap<QString, AiFrame> &frames);
