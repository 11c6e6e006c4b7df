import QtQuick

// Names a picture in its corner.
Rectangle {
    id: label

    property alias text: words.text
    property color colour: Theme.text

    width: words.implicitWidth + 18
    height: words.implicitHeight + 10
    radius: 6
    color: "white"
    opacity: 0.94

    AppText {
        id: words

        anchors.centerIn: parent
        role: AppText.Small
        font.pixelSize: 11
        color: label.colour
    }
}
