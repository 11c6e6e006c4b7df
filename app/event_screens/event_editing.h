#pragma once

#include "event_screens/event_editor_model.h"

// Opens the editor of events for a page, one at a time, and closes it when the event is saved.
class EventEditing : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(EventEditorModel *editor READ editor NOTIFY changed) // while one is open

public:
    explicit EventEditing(const EventEditorModel::Services &services) : services_(services) {}

    EventEditorModel *editor() const { return editor_.get(); }
    void open(const Event *event); // none: a new one
    Q_INVOKABLE void close();

signals:
    void changed();

private:
    const EventEditorModel::Services services_;
    std::unique_ptr<EventEditorModel> editor_;
};
