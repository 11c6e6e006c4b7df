import QtQuick
import QtQuick.Templates as T

// A box to tick with its text.
T.CheckBox {
    id: control

    implicitWidth: implicitContentWidth + leftPadding
    implicitHeight: Math.max(44, implicitContentHeight)
    leftPadding: 30
    opacity: enabled ? 1 : 0.5

    indicator: Rectangle {
        y: (control.height - height) / 2
        width: 20
        height: 20
        radius: 4
        color: control.checked ? Theme.brand : Theme.surface
        border.width: control.checked ? 0 : 1.2
        border.color: Theme.textMuted

        Icon {
            anchors.centerIn: parent
            visible: control.checked
            name: "check"
            size: 16
            color: "white"
        }
    }
    contentItem: Text {
        text: control.text
        textFormat: Text.PlainText
        font.pixelSize: 14
        color: Theme.text
        verticalAlignment: Text.AlignVCenter
    }
}
