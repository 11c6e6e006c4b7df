import QtQuick
import Kiosk.Ui

// Shows which element is selected, and where a finger can take hold of it. The canvas below feels the finger.
Item {
    id: frame

    property real rounding: 0

    Rectangle {
        anchors.fill: parent
        anchors.margins: -2
        radius: frame.rounding
        color: "transparent"
        border.width: 2
        border.color: Theme.brand
    }
    Repeater {
        model: [[0, 0, "↖"], [0.5, 0, "↕"], [1, 0, "↗"], [1, 0.5, "↔"], [1, 1, "↘"], [0.5, 1, "↕"], [0, 1, "↙"], [0, 0.5, "↔"]]

        delegate: Rectangle {
            required property var modelData
            readonly property bool corner: modelData[0] !== 0.5 && modelData[1] !== 0.5

            x: modelData[0] * frame.width - width / 2
            y: modelData[1] * frame.height - height / 2
            width: 20
            height: 20
            radius: corner ? 3 : 10
            color: "white"
            border.width: 2.5
            border.color: Theme.brand

            Text {
                anchors.centerIn: parent
                text: parent.modelData[2]
                font.pixelSize: parent.corner ? 13 : 15
                font.weight: Font.Black
                color: Theme.brand
            }
        }
    }
}
