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
    readonly property rect pictureRect: box.pictureRect
    readonly property bool hasPicture: !box.picture.empty

    color: "#111111"

    WebcamPreviewModel {
        id: model

        cameras: view.cameras
        cameraId: view.cameraId
        picture: box.picture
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
        title: Texts.get("webcam_starting", "正在启动摄像头…")
    }
    LiveHint {
        visible: model.error !== ""
        icon: "video-off"
        title: Texts.get("webcam_failed", "摄像头启动失败：{problem}", {
            problem: model.error
        })
        detail: Texts.get("webcam_hint", "请检查系统相机权限、隐私遮挡开关，并关闭其他占用摄像头的应用。")

        AppButton {
            objectName: "retryWebcam"
            anchors.horizontalCenter: parent.horizontalCenter
            kind: AppButton.Plain
            text: Texts.get("webcam_retry", "重新尝试")
            onClicked: model.restart()
        }
    }
}
