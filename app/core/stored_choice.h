#pragma once

#include "platform/preferences/preferences_store.h"

#include <QDebug>

// A setting that is one of a few words. What is stored but unknown counts as the first word.
inline int readChoice(const PreferencesStore &store, const QString &key, const QStringList &words) {
    try {
        return qMax(0, words.indexOf(store.readText(key).value_or(words.first())));
    } catch (const PreferenceTypeError &error) {
        qWarning().noquote() << "[设置]" << error.what();
        return 0;
    }
}
