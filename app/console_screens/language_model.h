/*
 * Shows QML the language setting and takes a new choice, one at a time.
 */
#pragma once

#include "core/locale_service.h"
#include "ui/notice_service.h"

// The choice of the interface's language.
class LanguageModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString preference READ preference NOTIFY changed)
    Q_PROPERTY(QString shownLanguage READ shownLanguage NOTIFY changed)
    Q_PROPERTY(bool saving READ isSaving NOTIFY changed)

public:
    LanguageModel(LocaleService &locale, NoticeService &notices);

    // The setting as stored, which can differ from what shownLanguage() names, as that goes by the
    // locale on display.
    QString preference() const { return locale_.preference(); }
    QString shownLanguage() const;
    bool isSaving() const { return saving_; }
    Q_INVOKABLE void choose(const QString &preference);

signals:
    void changed();

private:
    QCoro::Task<> save(QString preference);

    LocaleService &locale_;
    NoticeService &notices_;
    // While true, choose() ignores further choices.
    bool saving_ = false;
};
