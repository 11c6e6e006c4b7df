import QtQuick
import QtQuick.Templates as T

// Shows how long a list is and where one stands in it, and can be pulled there. A tap that stops the list while it flies
// opens nothing that lies below.
T.ScrollBar {
    id: control

    implicitWidth: 12
    implicitHeight: 12
    padding: 3
    minimumSize: 0.08
    visible: size < 1

    MouseArea {
        readonly property Flickable list: control.parent as Flickable

        parent: list
        anchors.fill: parent
        visible: (list?.flicking ?? false) || pressed
    }

    contentItem: Rectangle {
        radius: 3
        color: control.pressed ? Theme.textSecondary : control.hovered ? Theme.textMuted : Theme.trackOff
    }
}
