import QtQuick
import QtQuick.Layouts
import Kiosk.ConsoleScreens
import Kiosk.Ui

// A step of the hardware test: its outcome, and how long it took.
RowLayout {
    id: row

    required property var step // a LoopLogEntry

    readonly property color colour: step.state === HardwareTestModel.Failure ? Theme.danger : step.state === HardwareTestModel.Success ? Theme.success : Theme.brand

    Layout.fillWidth: true
    spacing: 10

    Icon {
        Layout.alignment: Qt.AlignTop
        name: ["refresh", "check-circle", "alert-circle"][row.step.state]
        color: row.colour
    }
    ColumnLayout {
        spacing: 2

        RowLayout {
            spacing: 10

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: row.step.title
                color: row.colour
                elide: Text.ElideRight
            }
            AppText {
                visible: row.step.milliseconds > 0
                role: AppText.Small
                text: row.step.milliseconds + " ms"
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: row.step.detail
            wrapMode: Text.WrapAnywhere
            maximumLineCount: 6
            elide: Text.ElideRight
        }
    }
}
