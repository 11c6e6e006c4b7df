#pragma once

#include <QStringList>

// What the booth says and plays when something happens.
struct VoiceCue {
    QString event;       // "photoReview"
    QStringList prompts; // recordings that say it; one of them is chosen each time
    QString sound;       // goes with it; empty: none
};

const QList<VoiceCue> &voiceCues();
const VoiceCue *findVoiceCue(const QString &event);
