import QtQuick
import QtQuick.Templates as T

// One destination in the console's side panel.
T.AbstractButton {
    id: entry

    property bool selected: false

    readonly property color ink: selected ? Theme.brand : Theme.textSecondary

    implicitHeight: 38

    contentItem: Item {
        Icon {
            id: symbol

            x: 14
            anchors.verticalCenter: parent.verticalCenter
            name: entry.icon.name
            color: entry.ink
        }
        Text {
            anchors.left: symbol.right
            anchors.leftMargin: 12
            anchors.right: parent.right
            anchors.rightMargin: 8
            anchors.verticalCenter: parent.verticalCenter
            text: entry.text
            textFormat: Text.PlainText
            elide: Text.ElideRight
            font.pixelSize: 14
            font.weight: entry.selected ? Font.Medium : Font.Normal
            color: entry.ink
        }
    }
    background: Rectangle {
        radius: Theme.radius
        color: entry.selected ? Theme.surface : entry.down || entry.hovered ? Theme.page : "transparent"

        Rectangle {
            visible: entry.selected
            width: 3
            height: parent.height - 16
            y: 8
            radius: 1.5
            color: Theme.brand
        }
    }
}
