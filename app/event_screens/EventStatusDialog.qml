import Kiosk.Ui

// Asks before an event ends.
ConfirmDialog {
    id: dialog

    property string eventId
    property string status // the wished one

    signal chosen(string eventId, string status)

    function ask(choices: EventStatusChoices, wish: string): void {
        eventId = choices.eventId;
        status = wish;
        title = Texts.get("event_question_" + wish);
        message = Texts.get("event_status_effect", {
            name: choices.name,
            status: Texts.get("event_status_" + wish)
        }) + (choices.isActive ? "\n" + Texts.get("event_status_active_effect") : "");
        confirmLabel = Texts.get("event_confirm_" + wish);
        open();
    }

    cancelLabel: Texts.get("event_status_keep")
    onConfirmed: chosen(eventId, status)
}
