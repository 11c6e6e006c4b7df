import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// A round button over photos; `text` is for those who can't see it.
T.AbstractButton {
    id: button

    implicitWidth: 48
    implicitHeight: 48
    opacity: enabled ? 1 : 0.4

    Accessible.name: text

    background: Rectangle {
        radius: height / 2
        color: button.down ? Theme.guestHint : Theme.guestBar
        border.width: button.visualFocus ? 2 : 0
        border.color: Theme.gold
    }
    contentItem: Icon {
        name: button.icon.name
        size: 24
        color: Theme.guestText
    }
}
