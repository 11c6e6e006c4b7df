import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// Asks before a running session ends. Meanwhile it goes on.
ConfirmDialog {
    id: question

    required property CaptureScreenModel model

    function ask() {
        if (model.tools.recording.recording)
            message = Texts.get("capture_exit_video");
        else if (model.countdown > 0)
            message = Texts.get("capture_exit_countdown");
        else if (model.review.shown)
            message = Texts.get("capture_exit_review");
        else
            message = Texts.get("capture_exit_photos", {
                shot: model.shot,
                total: model.photos.length
            });
        open();
    }

    dark: true
    danger: true
    title: Texts.get("capture_exit_confirm")
    cancelLabel: Texts.get("capture_continue_session")
    confirmLabel: Texts.get("capture_exit")
    onConfirmed: model.leave()
}
