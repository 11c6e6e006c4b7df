import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.CameraControl
import Kiosk.Ui

// What the calibration's dialogs share: the title, a body that scrolls, and two buttons below it. They are open as long
// as the calibration stands at their question.
Dialog {
    id: dialog

    required property SceneCalibration calibration
    required property string title
    property string cancelLabel: Texts.get("action_cancel")
    property string proceedLabel
    property bool canProceed: true
    default property alias content: column.data

    signal proceed

    widest: 430 + 2 * padding
    closePolicy: T.Popup.NoAutoClose
    onClosed: calibration.cancel() // by another page

    contentItem: ColumnLayout {
        spacing: 14

        Keys.onEscapePressed: dialog.calibration.cancel()

        AppText {
            Layout.fillWidth: true
            role: AppText.Heading
            text: dialog.title
            wrapMode: Text.Wrap
        }
        Flickable {
            id: body

            Layout.fillWidth: true
            implicitHeight: Math.min(column.height, dialog.room.height - 2 * dialog.padding - 130)
            contentHeight: column.height
            boundsBehavior: Flickable.StopAtBounds
            clip: true
            T.ScrollBar.vertical: ScrollHandle {}

            Column {
                id: column

                width: body.width - 14 // beside the handle
                spacing: 12
            }
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                objectName: "calibrationCancel"
                kind: AppButton.Plain
                implicitHeight: 44
                text: dialog.cancelLabel
                onClicked: dialog.calibration.cancel()
            }
            AppButton {
                objectName: "calibrationProceed"
                visible: dialog.canProceed
                focus: true
                implicitHeight: 44
                text: dialog.proceedLabel
                onClicked: dialog.proceed()
            }
        }
    }
}
