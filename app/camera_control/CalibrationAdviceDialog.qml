import QtQuick
import Kiosk.CameraControl
import Kiosk.Ui

// What the test shot advises. Nothing is written before the operator agrees.
CalibrationDialog {
    id: dialog

    title: Texts.get("advice_title")
    cancelLabel: Texts.get("advice_keep")
    proceedLabel: Texts.get("advice_apply")
    canProceed: calibration.canApply
    onProceed: calibration.apply()

    PictureView {
        width: parent.width
        height: 190
        picture: dialog.calibration.photo
    }
    AppText {
        objectName: "adviceHeadline"
        width: parent.width
        role: AppText.Section
        text: dialog.calibration.headline
        wrapMode: Text.Wrap
    }
    Repeater {
        model: dialog.calibration.advice

        AppText {
            required property var modelData // an AdviceLine

            width: parent.width
            role: AppText.Secondary
            font.weight: modelData.isWarning ? Font.DemiBold : Font.Normal
            color: modelData.isWarning ? Theme.danger : Theme.text
            text: modelData.text
            wrapMode: Text.Wrap
        }
    }
}
