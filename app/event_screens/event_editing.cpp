#include "event_screens/event_editing.h"

void EventEditing::open(const Event *event) {
    close();
    editor_ = std::make_unique<EventEditorModel>(services_, event);
    connect(editor_.get(), &EventEditorModel::saved, this, &EventEditing::close);
    emit changed();
}

void EventEditing::close() {
    if (!editor_) return;
    EventEditorModel *const closed = editor_.release();
    emit changed();
    closed->deleteLater(); // after its dialog; it may also be the one that asks
}
