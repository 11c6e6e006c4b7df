import QtQuick
import Kiosk.Ui

// Two pictures of the same thing, one over the other, with a line between them that follows the finger.
Item {
    id: compare

    property var original // QImage
    property var processed
    property real split: 0.5

    Accessible.role: Accessible.Slider
    Accessible.name: Texts.get("compare_hint")

    PictureView {
        anchors.fill: parent
        picture: compare.original
    }
    RevealClip {
        anchors.fill: parent
        fraction: compare.split

        PictureView {
            anchors.fill: parent
            picture: compare.processed
        }
    }
    CompareLabel {
        x: 12
        y: 12
        text: Texts.get("compare_original")
    }
    CompareLabel {
        x: parent.width - width - 12
        y: 12
        text: Texts.get("compare_result")
        colour: Theme.brand
    }
    Rectangle {
        x: compare.split * compare.width - 1
        width: 2
        height: compare.height
        color: "white"
    }
    Rectangle {
        x: compare.split * compare.width - 17
        y: compare.height / 2 - 17
        width: 34
        height: 34
        radius: 17
        color: "white"
        border.color: Theme.outline

        Icon {
            anchors.centerIn: parent
            name: "compare"
            size: 18
        }
    }
    MouseArea {
        objectName: "compareArea"
        anchors.fill: parent
        cursorShape: Qt.SizeHorCursor
        preventStealing: true
        onPositionChanged: mouse => compare.split = Math.max(0.05, Math.min(0.95, mouse.x / width))
        onPressed: mouse => compare.split = Math.max(0.05, Math.min(0.95, mouse.x / width))
    }
}
