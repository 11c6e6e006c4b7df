#pragma once

#include "core/locale_service.h"
#include "core/navigator.h"
#include "core/screen_layout_service.h"
#include "ui/notice_service.h"

// How the booth's pages stand: the settings tell it, and a page of its own compares both ways before one is saved.
class ScreenLayoutModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool currentPortrait READ isCurrentPortrait NOTIFY changed)
    Q_PROPERTY(bool portrait MEMBER portrait_ NOTIFY changed) // chosen on the page, not saved yet
    Q_PROPERTY(bool saving READ isSaving NOTIFY changed)
    Q_PROPERTY(QUrl sample READ sample CONSTANT) // a photo for the pages in small

public:
    ScreenLayoutModel(ScreenLayoutService &layout, const LocaleService &locale, NoticeService &notices,
                      Navigator &navigator);

    bool isCurrentPortrait() const { return layout_.layout() == ScreenLayout::portrait; }
    bool isSaving() const { return saving_; }
    QUrl sample() const;
    Q_INVOKABLE void save();
    Q_INVOKABLE void openPage() { navigator_.openRoute("/screen-layout"); }
    Q_INVOKABLE void back() { navigator_.replaceRoute("/settings"); }

signals:
    void changed();

private:
    QCoro::Task<> saveNow();
    void end(const QString &noticeKey, NoticeService::Tone tone);

    ScreenLayoutService &layout_;
    const LocaleService &locale_;
    NoticeService &notices_;
    Navigator &navigator_;
    bool portrait_;
    bool saving_ = false;
};
