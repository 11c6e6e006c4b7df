import QtQuick
import QtQuick.Templates as T

// Shows how long a list is and where one stands in it, and can be pulled there.
T.ScrollBar {
    id: control

    implicitWidth: 12
    implicitHeight: 12
    padding: 3
    minimumSize: 0.08
    visible: size < 1

    FlickStop {
        list: control.parent as Flickable
    }

    contentItem: Rectangle {
        radius: 3
        color: control.pressed ? Theme.textSecondary : control.hovered ? Theme.textMuted : Theme.trackOff
    }
}
