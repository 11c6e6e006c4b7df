import QtQuick

Rectangle {
    id: badge

    property string text
    property color colour: Theme.brand

    implicitWidth: label.implicitWidth + 20
    implicitHeight: label.implicitHeight + 8
    radius: height / 2
    color: Qt.rgba(colour.r, colour.g, colour.b, 0.12)

    Text {
        id: label

        anchors.centerIn: parent
        text: badge.text
        textFormat: Text.PlainText
        font.pixelSize: 11
        font.bold: true
        color: badge.colour
    }
}
