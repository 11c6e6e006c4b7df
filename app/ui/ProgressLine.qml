import QtQuick
import QtQuick.Templates as T

T.ProgressBar {
    id: control

    implicitWidth: 200
    implicitHeight: 4

    background: Rectangle {
        radius: 2
        color: Theme.outline
    }
    contentItem: Item {
        Rectangle {
            width: control.visualPosition * parent.width
            height: parent.height
            radius: 2
            color: Theme.brand
        }
    }
}
