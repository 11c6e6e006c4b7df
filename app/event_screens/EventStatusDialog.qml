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
        const label = wish === "completed" ? "已结束" : "已取消";
        message = "将「" + card.name + "」标记为" + label + "。照片、模板和打印记录均会保留，之后仍可改回待开始。" + (card.isActive ? "\n该活动将不再作为当前拍摄活动。" : "");
        open();
    }

    title: key === "completed" ? "确认结束活动？" : "确认取消活动？"
    confirmLabel: key === "completed" ? "确认结束" : "确认取消活动"
    cancelLabel: "暂不修改"
    onConfirmed: chosen(eventId, key)
}
