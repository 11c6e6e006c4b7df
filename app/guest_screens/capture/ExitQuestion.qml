import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// Asks before a running session ends. Meanwhile it goes on.
ConfirmDialog {
    id: question

    required property CaptureScreenModel model

    function ask() {
        message = Texts.get(model.exitQuestion, {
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

    Connections { // whoever goes on at the phone has answered
        target: question.model

        function onSteered() {
            question.close();
        }
    }
}
