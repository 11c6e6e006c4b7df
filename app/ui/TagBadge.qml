import QtQuick

Rectangle {
    id: badge

    property string text
    property color colour: Theme.brand
    property bool small: false // on crowded cards
    property bool overPicture: false // it brings its own ground

    readonly property int padding: small ? 6 : 10
    readonly property color tint: Qt.rgba(colour.r, colour.g, colour.b, 0.12)

    implicitWidth: Math.ceil(label.implicitWidth) + 2 * padding
    implicitHeight: label.implicitHeight + (small ? 4 : 8)
    radius: height / 2
    color: overPicture ? Qt.tint(Theme.surface, tint) : tint

    Text {
        id: label

        anchors.centerIn: parent
        width: Math.min(implicitWidth, badge.width - 2 * badge.padding)
        text: badge.text
        textFormat: Text.PlainText
        font.pixelSize: badge.small ? 9 : 11
        font.bold: true
        color: badge.colour
        elide: Text.ElideRight
    }
}
