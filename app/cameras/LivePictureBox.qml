import QtQuick
import Kiosk.Cameras
import Kiosk.Ui

// A live picture, brighter where the operator wants it so.
Item {
    id: box

    property bool fills: true
    property real gain: 1
    property point flip: Qt.point(1, 1) // -1: mirrored along this axis
    readonly property LivePicture picture: live
    readonly property rect pictureRect: live.pictureRect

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
        drawn: !bright.visible
    }
    ColorMatrixEffect {
        id: bright

        x: live.pictureRect.x
        y: live.pictureRect.y
        width: live.pictureRect.width
        height: live.pictureRect.height
        visible: box.gain > 1.001 && !live.empty
        source: live
        colors: [box.gain, 0, 0, 0, 0, 0, box.gain, 0, 0, 0, 0, 0, box.gain, 0, 0, 0, 0, 0, 1, 0]
    }
}
