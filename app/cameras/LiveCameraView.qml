import QtQuick
import Kiosk.Cameras
import Kiosk.Ui

// The live picture of any camera, turned and fitted as the operator has set it.
PreviewFitter {
    id: view

    required property LiveCameras cameras
    required property string cameraId

    readonly property bool fills: contentFit === Image.PreserveAspectCrop

    scaleMode: cameras.scaleMode
    rotationMode: cameras.rotationMode

    Loader {
        anchors.fill: parent
        sourceComponent: ({
                [LiveCameras.Webcam]: webcam,
                [LiveCameras.Frames]: frames
            })[view.cameras.kindOf(view.cameraId)] ?? placeholder
    }

    Component {
        id: webcam

        WebcamPreviewView {
            cameras: view.cameras
            cameraId: view.cameraId
            fills: view.fills
        }
    }
    Component {
        id: frames

        EvfPreviewView {
            cameras: view.cameras
            cameraId: view.cameraId
            fills: view.fills
        }
    }
    Component {
        id: placeholder

        Rectangle {
            color: "black"

            LiveHint {
                title: "相机预览"
            }
        }
    }
}
