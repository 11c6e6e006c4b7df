import QtQuick
import Kiosk.Ui

// The seconds until the photo, to be read from across the room.
Text {
    id: number

    required property int seconds
    required property real size

    objectName: "countdown"
    visible: seconds > 0
    text: seconds
    font.pixelSize: Math.round(size)
    font.weight: Font.DemiBold
    color: Theme.guestText
    onTextChanged: beat.restart()

    Repeater { // a soft shadow, so that it is seen on white clothes too
        model: 8

        Text {
            required property int index

            z: -1
            x: Math.round(0.03 * number.size * Math.cos(index * Math.PI / 4))
            y: Math.round(0.03 * number.size * (0.5 + Math.sin(index * Math.PI / 4)))
            text: number.text
            font: number.font
            color: "#26000000"
        }
    }
    NumberAnimation on scale {
        id: beat

        from: 1.25
        to: 1
        duration: 250
        easing.type: Easing.OutCubic
    }
}
