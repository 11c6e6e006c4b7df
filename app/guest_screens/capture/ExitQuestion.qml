import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// Asks before a running session ends. Meanwhile it goes on.
ConfirmDialog {
    id: question

    required property CaptureScreenModel model

    function ask() {
        if (model.countdown > 0)
            message = Texts.get("capture_exit_countdown", "正在倒计时，确定要退出拍摄吗？");
        else if (model.review.shown)
            message = Texts.get("capture_exit_review", "正在审核照片，确定要退出吗？");
        else
            message = Texts.get("capture_exit_photos", "正在拍摄第 {shot} / {total} 张，确定要退出吗？已拍摄的照片会保留在相册中。", {
                shot: model.shot,
                total: model.photos.length
            });
        open();
    }

    dark: true
    danger: true
    title: Texts.get("capture_exit_confirm", "确认退出？")
    cancelLabel: Texts.get("capture_continue_session", "继续拍摄")
    confirmLabel: Texts.get("capture_exit", "退出")
    onConfirmed: model.leave()
}
