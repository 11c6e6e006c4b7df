import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// A button in the bar over the live picture, or over the page when the panel is open.
T.Button {
    id: control

    property bool overPicture: true

    readonly property color ink: overPicture ? Theme.guestText : Theme.text

    implicitWidth: row.implicitWidth + 36
    implicitHeight: 48

    contentItem: Item {
        Row {
            id: row

            anchors.centerIn: parent
            spacing: 8

            Icon {
                anchors.verticalCenter: parent.verticalCenter
                name: control.icon.name
                color: control.ink
            }
            AppText {
                anchors.verticalCenter: parent.verticalCenter
                role: AppText.Strong
                text: control.text
                color: control.ink
            }
        }
    }
    background: Rectangle {
        radius: height / 2
        color: control.overPicture ? (control.down ? "#CC000000" : Theme.guestBar) : control.down ? Theme.brandTint : Theme.surface
        border.width: control.overPicture ? 0 : 1
        border.color: Theme.outline
    }
}
