import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// A DS620 that waits until somebody has looked at its last panorama.
Rectangle {
    id: box

    required property Ds620Model printer

    Layout.fillWidth: true
    implicitHeight: column.implicitHeight + 24
    radius: Theme.cardRadius
    color: Theme.brandTint

    ColumnLayout {
        id: column

        anchors.fill: parent
        anchors.margins: 12
        spacing: 8

        AppText {
            Layout.fillWidth: true
            role: AppText.Strong
            color: Theme.brandDark
            text: Texts.get("ds620_doubt")
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: box.printer.doubt
            wrapMode: Text.Wrap
        }
        AppButton {
            objectName: "resumePrinter"
            busy: box.printer.resuming
            text: box.printer.resuming ? Texts.get("ds620_resuming") : Texts.get("ds620_resume")
            onClicked: box.printer.resume()
        }
    }
}
