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

// The voices that the operator can choose. The first one stands in for any other name.
const QStringList &voicePacks();

// The recordings with which a voice says it, below the folder of all voices. Empty: it says nothing then.
QStringList promptFiles(const QString &pack, const VoiceCue &cue);
