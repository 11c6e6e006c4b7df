import QtQuick
import Kiosk.Cameras
import Kiosk.Ui

// The live picture of any camera, turned and fitted as the operator has set it. While nobody sees it, as on a page below
// another one, it leaves the camera to others.
PreviewFitter {
    id: view

    required property LiveCameras cameras
    required property string cameraId
    property bool frozen: false // while a photo is taken, nobody moves in it
    property bool mirrored: false // as in a mirror; its texts stay readable
    property bool filtered: false // in the colours that guests' photos will have

    readonly property string watchedId: visible ? cameraId : ""
    readonly property bool fills: contentFit === Image.PreserveAspectCrop
    readonly property point flip: !mirrored ? Qt.point(1, 1) : quarterTurns % 2 ? Qt.point(1, -1) : Qt.point(-1, 1)
    readonly property var shown: loader.item
    readonly property bool hasPicture: shown?.hasPicture ?? false
    readonly property rect pictureRect: shown?.pictureRect ?? Qt.rect(0, 0, 0, 0) // within the turned content

    readonly property var look: filtered ? cameras.look : [1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0]

    scaleMode: cameras.scaleMode
    quarterTurns: cameras.quarterTurns

    Loader {
        id: loader

        anchors.fill: parent
        sourceComponent: ({
                [LiveCameras.Webcam]: webcam,
                [LiveCameras.Frames]: frames
            })[view.cameras.kindOf(view.watchedId)] ?? placeholder
    }

    Component {
        id: webcam

        WebcamPreviewView {
            cameras: view.cameras
            cameraId: view.watchedId
            fills: view.fills
            flip: view.flip
            frozen: view.frozen
            look: view.look
        }
    }
    Component {
        id: frames

        EvfPreviewView {
            cameras: view.cameras
            cameraId: view.watchedId
            fills: view.fills
            flip: view.flip
            frozen: view.frozen
            look: view.look
        }
    }
    Component {
        id: placeholder

        Rectangle {
            color: "black"

            LiveHint {
                title: Texts.get("camera_preview")
            }
        }
    }
}
