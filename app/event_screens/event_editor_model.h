#pragma once

#include "cloud/blessings/blessing_codes_model.h"
#include "core/locale_service.h"
#include "event_screens/event_draft.h"
#include "event_screens/photographer_tab_model.h"
#include "event_screens/template_choices.h"
#include "events/event_of_today.h"
#include "ui/notice_service.h"

constexpr std::chrono::seconds eventNoticeTime(4); // they name an event, and what became of it

// A subject of the editor: its name's key, its icon, and the page, which gets the model.
struct EditorTab {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString title MEMBER title)
    Q_PROPERTY(QString icon MEMBER icon)
    Q_PROPERTY(QUrl page MEMBER page)

public:
    QString title, icon;
    QUrl page;
    // What must be there before the event can be saved.
    std::function<bool(const EventDraft &)> isComplete = [](const EventDraft &) { return true; };
};

// What EventEditorDialog shows and does: one new or present event, until it is saved.
class EventEditorModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool isNew READ isNew CONSTANT)
    Q_PROPERTY(QList<EditorTab> tabs READ tabs CONSTANT)
    Q_PROPERTY(EventDraft draft READ draft WRITE setDraft NOTIFY changed)
    Q_PROPERTY(TemplateChoices *templates READ templates CONSTANT)
    Q_PROPERTY(PhotographerTabModel *photographer READ photographer CONSTANT)
    Q_PROPERTY(BlessingCodesModel *blessings READ blessings CONSTANT) // null for a new event
    Q_PROPERTY(EventDraft shown READ shown NOTIFY changed)            // as guests will read it
    Q_PROPERTY(QUrl pictureUrl READ pictureUrl NOTIFY changed)        // empty if there is none any more
    Q_PROPERTY(QVariantList sampleTemplates READ sampleTemplates NOTIFY samplesChanged) // TemplatePreviews
    Q_PROPERTY(bool canSave READ canSave NOTIFY changed)
    Q_PROPERTY(bool isSaving READ isSaving NOTIFY changed)
    Q_PROPERTY(bool isReadingPicture READ isReadingPicture NOTIFY changed)
    Q_PROPERTY(QString pictureProblem READ pictureProblem NOTIFY changed)
    Q_PROPERTY(QSize pictureSize READ pictureSize NOTIFY changed) // of one that was chosen just now

public:
    struct Services {
        EventService &events;
        EventOfToday &today;
        TemplateService &templates;
        NoticeService &notices;
        const LocaleService &locale;
        const QString dataFolder;
        BlessingVideos &blessings;
        const PhotographerTabModel::Services photographer;
    };

    // Without an event it makes a new one.
    EventEditorModel(const Services &services, const Event *event);

    bool isNew() const { return eventId_.isEmpty(); }
    static const QList<EditorTab> &tabs();
    const EventDraft &draft() const { return draft_; }
    void setDraft(const EventDraft &draft);
    TemplateChoices *templates() { return &templates_; }
    PhotographerTabModel *photographer() { return &photographer_; }
    BlessingCodesModel *blessings() const { return blessings_.get(); }
    EventDraft shown() const;
    QUrl pictureUrl() const;
    QVariantList sampleTemplates() const;
    bool canSave() const;
    bool isSaving() const { return isSaving_; }
    bool isReadingPicture() const { return isReadingPicture_; }
    QString pictureProblem() const { return pictureProblem_; }
    QSize pictureSize() const { return pictureSize_; }

    Q_INVOKABLE void toggleTemplate(const QString &id);
    Q_INVOKABLE void togglePhotographerTemplate(const QString &id);
    Q_INVOKABLE void choosePicture(const QString &path); // empty: the usual welcome page
    Q_INVOKABLE static bool isAmount(const QString &text);
    Q_INVOKABLE void save();

signals:
    void changed();
    void samplesChanged();
    void saved();

private:
    QCoro::Task<> create();
    QCoro::Task<> update();
    QCoro::Task<> readPicture(QString path);
    void end(const QString &problem);

    const Services services_;
    TemplateChoices templates_;
    std::unique_ptr<BlessingCodesModel> blessings_;
    QString eventId_;
    EventDraft draft_, opened_;
    PhotographerTabModel photographer_;
    bool isSaving_ = false, isReadingPicture_ = false;
    QString pictureProblem_;
    QSize pictureSize_;
};
