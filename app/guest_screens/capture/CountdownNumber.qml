import QtQuick
import Kiosk.Ui

// The seconds until the photo, to be read from across the room.
Rectangle {
    id: disc

    required property int seconds
    required property real side

    objectName: "countdown"
    visible: seconds > 0
    width: Math.max(160, side)
    height: width
    radius: width / 2
    color: "#66000000"

    Text {
        id: number

        anchors.centerIn: parent
        text: disc.seconds
        font.pixelSize: Math.round(0.62 * disc.width)
        font.weight: Font.DemiBold
        color: "white"
        onTextChanged: beat.restart()

        NumberAnimation on scale {
            id: beat

            from: 1.25
            to: 1
            duration: 250
            easing.type: Easing.OutCubic
        }
    }
}
