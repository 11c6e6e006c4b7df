#pragma once

#include "core/localized_texts.h"
#include "platform/preferences/preferences_store.h"

#include <QObject>

// The language that the operator chose, kept over restarts, and its texts.
class LocaleService : public QObject {
    Q_OBJECT

public:
    // `folder` holds the texts, for each of zh-CN, zh-TW and en-US.
    LocaleService(PreferencesStore &store, QString folder) : store_(store), folder_(std::move(folder)) {}

    QCoro::Task<> load();

    // "system", or a language tag such as "zh-TW". Throws if it can't be saved; then the old choice stands.
    QCoro::Task<> choose(QString preference);

    QString preference() const { return followsSystem_ ? "system" : chosen_; }
    QString displayLocale() const; // one of the three
    const LocalizedTexts &texts() const { return texts_; }
    QString text(const QString &key, const QVariantMap &values = {}) const { return texts_.text(key, values); }

signals:
    void changed();

private:
    QCoro::Task<> show();

    PreferencesStore &store_;
    const QString folder_;
    QString chosen_ = "zh-CN";
    bool followsSystem_ = false;
    LocalizedTexts texts_;
};

// The same characters look different in Beijing, Taipei and Tokyo, and Tokyo's are what the system takes by itself.
QStringList fontsFor(const QString &displayLocale);

// The language shown for any tag of a system or a person, such as "en_GB" or "zh-Hant-HK".
QString displayLocaleFor(const QString &tag);
