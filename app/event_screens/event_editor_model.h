#pragma once

#include "events/event_service.h"
#include "ui/notice_service.h"

// What EventEditorDialog shows and does: one new or present event, until it is saved.
class EventEditorModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the event list")
    Q_PROPERTY(bool isNew READ isNew CONSTANT)
    Q_PROPERTY(QString name MEMBER name_ NOTIFY changed)
    Q_PROPERTY(int type MEMBER type_ NOTIFY changed)
    Q_PROPERTY(QString location MEMBER location_ NOTIFY changed)
    Q_PROPERTY(QDateTime start MEMBER start_ NOTIFY changed)
    Q_PROPERTY(QDateTime end MEMBER end_ NOTIFY changed) // invalid: none
    Q_PROPERTY(QString folder MEMBER folder_ NOTIFY changed)
    Q_PROPERTY(bool canSave READ canSave NOTIFY changed)
    Q_PROPERTY(bool isSaving READ isSaving NOTIFY changed)

public:
    // Without an event it makes a new one.
    EventEditorModel(EventService &events, NoticeService &notices, const Event *event);

    bool isNew() const { return eventId_.isEmpty(); }
    bool canSave() const { return !name_.trimmed().isEmpty() && !isSaving_; }
    bool isSaving() const { return isSaving_; }
    Q_INVOKABLE void save();

signals:
    void changed();
    void saved();

private:
    QCoro::Task<> create();
    QCoro::Task<> update();
    QCoro::Task<> makeFolder();
    void applyTo(Event &event) const;
    void end(const QString &problem);

    EventService &events_;
    NoticeService &notices_;
    QString eventId_;
    QString name_, location_, folder_;
    QString folderBefore_;
    int type_ = 0; // only helps the operator think; no record has it
    QDateTime start_, end_;
    bool isSaving_ = false;
};
