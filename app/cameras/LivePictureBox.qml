import QtQuick
import Kiosk.Cameras
import Kiosk.Ui

// A live picture, brighter where the operator wants it so, and in the colours that photos will have: both are one
// matrix, drawn in one pass.
Item {
    id: box

    property bool fills: true
    property real gain: 1
    property var look: [1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0] // a colour matrix
    property point flip: Qt.point(1, 1) // -1: mirrored along this axis
    readonly property LivePicture picture: live
    readonly property rect pictureRect: live.pictureRect
    readonly property bool isPlain: look.every((value, i) => value === (i % 6 === 0 ? 1 : 0))

    clip: true
    transform: Scale {
        origin.x: box.width / 2
        origin.y: box.height / 2
        xScale: box.flip.x
        yScale: box.flip.y
    }

    LivePicture {
        id: live

        objectName: "livePicture"
        anchors.fill: parent
        fills: box.fills
        drawn: !coloured.visible
    }
    ColorMatrixEffect {
        id: coloured

        x: live.pictureRect.x
        y: live.pictureRect.y
        width: live.pictureRect.width
        height: live.pictureRect.height
        visible: (box.gain > 1.001 || !box.isPlain) && !live.empty
        source: live
        colors: box.look.map((value, i) => i % 5 < 3 && i < 15 ? value * box.gain : value) // brighter first
    }
}
