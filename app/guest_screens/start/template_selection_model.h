#pragma once

#include "core/navigator.h"
#include "core/page_handle.h"
#include "core/sound/sound_service.h"
#include "events/event_of_today.h"
#include "guest_screens/start/guest_camera.h"
#include "guest_screens/template_choice.h"
#include "ui/guest_patience.h"

// The guest chooses how the print will look, among the event's templates.
class TemplateSelectionModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(GuestCamera *camera READ camera CONSTANT)
    Q_PROPERTY(QList<TemplateChoice> templates READ templates NOTIFY templatesChanged)
    Q_PROPERTY(bool loaded READ isLoaded NOTIFY templatesChanged)
    Q_PROPERTY(int selected READ selected NOTIFY selectedChanged) // -1: none
    Q_PROPERTY(bool leaving READ isLeaving NOTIFY leavingChanged)

public:
    // `arguments`: eventId, templateIds (of the event) and activeTemplateId, the one that is chosen at first.
    TemplateSelectionModel(TemplateService &templates, LiveCameras &live, SessionCamera &camera, SoundService &sounds,
                           Navigator &navigator, const QVariantMap &arguments,
                           std::chrono::milliseconds patience = std::chrono::minutes(2));
    static QVariantMap argumentsFor(const Event *event); // nullptr: there is no event

    GuestCamera *camera() { return &camera_; }
    const QList<TemplateChoice> &templates() const { return shown_; }
    bool isLoaded() const { return loaded_; }
    int selected() const;
    bool isLeaving() const { return leaving_; }

    Q_INVOKABLE void select(int index);
    Q_INVOKABLE void proceed();
    Q_INVOKABLE void goBack();
    void stay() { patience_.start(); } // somebody steers the page by phone

signals:
    void templatesChanged();
    void selectedChanged();
    void leavingChanged();

private:
    static QCoro::Task<> load(TemplateService *templates, QPointer<TemplateSelectionModel> self);
    void update();
    bool leave(); // false if the guest has tapped already

    TemplateService &templates_;
    SoundService &sounds_;
    Navigator &navigator_;
    GuestCamera camera_;
    const QStringList ofEvent_;
    const QString eventId_;
    const QVariantMap onward_; // what the next page gets as well
    QList<TemplateChoice> shown_;
    QStringList ids_;
    QString selectedId_;
    bool loaded_ = false, leaving_ = false;
    GuestPatience patience_;
};

// The event of the guests before a page, as the way in has told it.
inline const Event *eventOf(const PageHandle &page, const EventService &events, const EventOfToday &today) {
    const QString told = page.arguments()["eventId"].toString();
    return told.isEmpty() ? today.event() : events.find(told);
}

// The guests' way in: from the page where they are to the templates of the event whose guests they are.
void openTemplates(const EventOfToday &today, Navigator &navigator, const QVariantMap &phone = {});
