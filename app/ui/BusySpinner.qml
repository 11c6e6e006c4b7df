import QtQuick

// Turns while something is under way.
Item {
    id: spinner

    property int size: 28
    property color color: Theme.brand

    implicitWidth: size
    implicitHeight: size

    Icon {
        anchors.centerIn: parent
        name: "autorenew"
        size: spinner.size
        color: spinner.color

        RotationAnimator on rotation {
            running: spinner.visible
            from: 0
            to: 360
            duration: 1000
            loops: Animation.Infinite
        }
    }
}
