#pragma once

#include "events/event_merge.h"

// What is remembered of events beside their records, as lines in the settings. A line that can't be read is left out.

QMap<QString, qint64> deletedFromLines(const QStringList &lines);
QStringList toLines(const QMap<QString, qint64> &deleted);

QMap<QString, KnownElsewhere> changedFromLines(const QStringList &lines);
QStringList toLines(const QMap<QString, KnownElsewhere> &changed);
