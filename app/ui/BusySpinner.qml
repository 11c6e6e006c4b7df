import QtQuick

// Eight dots that turn while something is under way.
Item {
    id: spinner

    property int size: 28
    property color color: Theme.brand

    implicitWidth: size
    implicitHeight: size

    Item {
        anchors.centerIn: parent
        width: spinner.size
        height: spinner.size

        Repeater {
            model: 8

            delegate: Rectangle {
                required property int index
                readonly property real angle: index * Math.PI / 4

                x: (spinner.size - width) / 2 * (1 + Math.sin(angle))
                y: (spinner.size - height) / 2 * (1 - Math.cos(angle))
                width: spinner.size / 5
                height: width
                radius: width / 2
                color: spinner.color
                opacity: (index + 1) / 8
            }
        }
        RotationAnimator on rotation {
            running: spinner.visible
            from: 0
            to: 360
            duration: 1000
            loops: Animation.Infinite
        }
    }
}
