/*
 * Writes a print's record of AI pictures as one JSON file, replaced as a whole; for x.jpg it is
 * x.jpg.aiframes.json.
 */
#include "ai_styles/ai_frames.h"

#include "base/files.h"
#include "base/json.h"

void writeAiFrames(const QString &print, const QMap<QString, AiFrame> &frames) {
    QJsonObject entries;
    for (auto frame = frames.begin(); frame != frames.end(); ++frame)
        entries[frame.key()] = QJsonObject{{"path", frame->path}, {"style", frame->style}};
    replaceFile(print + ".aiframes.json", json::compact(QJsonObject{{"version", 1}, {"frames", entries}}));
}
