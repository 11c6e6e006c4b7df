import Kiosk.Ui

// Asks before an event ends; other changes need no question.
ConfirmDialog {
    id: dialog

    property string eventId
    property string key

    signal chosen(string eventId, string key)

    function ask(card: EventCard, wish: string): void {
        eventId = card.eventId;
        key = wish;
        if (wish !== "completed" && wish !== "cancelled")
            return chosen(eventId, key);
        message = Texts.get("event_status_effect", {
            name: card.name,
            status: Texts.get("event_status_" + wish)
        }) + (card.isActive ? "\n" + Texts.get("event_status_active_effect") : "");
        open();
    }

    title: key === "completed" ? Texts.get("event_end_question") : Texts.get("event_cancel_question")
    confirmLabel: key === "completed" ? Texts.get("event_end_confirm") : Texts.get("event_cancel_confirm")
    cancelLabel: Texts.get("event_status_keep")
    onConfirmed: chosen(eventId, key)
}
