import QtQuick

Rectangle {
    id: pill

    property string text
    property color colour: Theme.success

    implicitWidth: row.implicitWidth + 20
    implicitHeight: 24
    radius: 12
    color: Qt.rgba(colour.r, colour.g, colour.b, 0.12)

    Row {
        id: row

        anchors.centerIn: parent
        spacing: 6

        Rectangle {
            anchors.verticalCenter: parent.verticalCenter
            width: 6
            height: 6
            radius: 3
            color: pill.colour
        }
        Text {
            text: pill.text
            textFormat: Text.PlainText
            font.pixelSize: 12
            font.weight: Font.Medium
            color: pill.colour
        }
    }
}
