import QtQuick
import Kiosk.Cameras
import Kiosk.Ui

// The live picture of a webcam.
Rectangle {
    id: view

    required property LiveCameras cameras
    required property string cameraId
    property bool fills: true
    property alias flip: box.flip
    property bool frozen: false
    property alias look: box.look
    readonly property rect pictureRect: box.pictureRect
    readonly property bool hasPicture: !box.picture.empty

    color: "#111111"

    WebcamPreviewModel {
        id: model

        cameras: view.cameras
        cameraId: view.cameraId
        picture: box.picture
        frozen: view.frozen
    }
    LivePictureBox {
        id: box

        anchors.fill: parent
        fills: view.fills
        gain: model.gain
    }
    LiveHint {
        visible: !model.running && model.error === ""
        busy: true
        title: Texts.get("webcam_starting")
    }
    LiveHint {
        visible: model.error !== ""
        icon: "video-off"
        title: Texts.get("webcam_failed", {
            problem: model.error
        })
        detail: Texts.get("webcam_hint")

        AppButton {
            objectName: "retryWebcam"
            anchors.horizontalCenter: parent.horizontalCenter
            kind: AppButton.Plain
            text: Texts.get("webcam_retry")
            onClicked: model.restart()
        }
    }
}
