import QtQuick
import Kiosk.Ui

// The first five of a group of cards, fanned out like a hand of cards with the first one straight on top.
Item {
    id: stack

    required property var cards // what `card` shows, each as its modelData
    required property Component card

    readonly property int count: Math.min(cards.length, 5)
    readonly property real cardWidth: Math.min(width, 0.72 * height)
    readonly property real widestAngle: Math.min(2 * (count - 1) + 7, 13)

    function angleOf(index: int): real {
        if (index === 0)
            return 0;
        return count === 2 ? widestAngle : 2 * widestAngle * (index - 1) / (count - 2) - widestAngle;
    }

    Repeater {
        model: stack.cards.slice(0, 5)
        delegate: Rectangle {
            id: place

            required property var modelData
            required property int index

            readonly property real angle: stack.angleOf(index)
            readonly property real lean: Math.abs(angle) / stack.widestAngle

            objectName: "card" + index
            width: Math.round(stack.cardWidth)
            height: Math.round(width / 0.72)
            x: Math.round((stack.width - width) / 2 + 0.075 * angle / stack.widestAngle * width)
            y: Math.round((stack.height - height) / 2 + (0.03 + 0.03 * lean) * height)
            z: -index
            scale: index === 0 ? 1 : 0.93 - 0.03 * lean
            rotation: angle
            radius: Theme.radius
            color: Theme.surface
            border.color: "#26C85432"
            antialiasing: true

            Rectangle {
                z: -1
                anchors.fill: parent
                anchors.topMargin: 3
                anchors.bottomMargin: -3
                radius: parent.radius
                color: "#14000000"
                antialiasing: true
            }
            Loader {
                property var modelData: place.modelData

                anchors.fill: parent
                anchors.margins: 4
                sourceComponent: stack.card
            }
        }
    }
}
