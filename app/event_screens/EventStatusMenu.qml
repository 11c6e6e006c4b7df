import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// Shows an event's status; a tap asks for the others.
T.AbstractButton {
    id: menu

    required property string status
    required property bool isOpen

    readonly property color ink: isOpen ? Theme.success : Theme.textMuted

    implicitWidth: implicitContentWidth + 24
    implicitHeight: 44
    topInset: 5
    bottomInset: 5
    opacity: enabled ? 1 : 0.5
    text: Texts.get("event_status_" + status)

    background: Rectangle {
        radius: 17
        color: menu.isOpen ? Theme.successTint : Theme.brandTint
        border.width: menu.visualFocus || menu.down ? 2 : 0
        border.color: menu.ink
    }
    contentItem: Item {
        implicitWidth: row.implicitWidth

        Row {
            id: row

            anchors.centerIn: parent
            spacing: 6

            Rectangle {
                anchors.verticalCenter: parent.verticalCenter
                width: 6
                height: 6
                radius: 3
                color: menu.ink
            }
            AppText {
                role: AppText.Secondary
                font.bold: true
                text: menu.text
                color: menu.ink
            }
            Icon {
                anchors.verticalCenter: parent.verticalCenter
                name: "chevron-down"
                size: 16
                color: menu.ink
            }
        }
    }
}
