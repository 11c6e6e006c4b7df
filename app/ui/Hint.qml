import QtQuick
import QtQuick.Templates as T

// The words that appear below a control while the pointer rests on it.
T.ToolTip {
    id: control

    delay: 500
    timeout: 3000 // after a finger's tap nothing tells that the pointer has left
    x: parent ? (parent.width - implicitWidth) / 2 : 0
    y: parent ? parent.height + 6 : 0
    implicitWidth: contentItem.implicitWidth + 16
    implicitHeight: contentItem.implicitHeight + 10
    padding: 5
    horizontalPadding: 8
    margins: 6

    contentItem: Text {
        text: control.text
        textFormat: Text.PlainText
        font.pixelSize: 12
        color: "white"
    }
    background: Rectangle {
        radius: 4
        color: Theme.text
    }
}
