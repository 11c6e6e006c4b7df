import QtQuick
import QtQuick.Window
import Kiosk.Cameras
import Kiosk.Ui

// The live picture of a camera whose driver sends frames.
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

    function measure() {
        model.setBox(width, height, fills, Screen.devicePixelRatio);
    }

    color: "black"
    onWidthChanged: measure()
    onHeightChanged: measure()
    onFillsChanged: measure()
    Component.onCompleted: measure()

    EvfPreviewModel {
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
        visible: !view.hasPicture && model.loading
        busy: true
        title: Texts.get("live_starting")
        detail: model.error
    }
    LiveHint {
        visible: !view.hasPicture && !model.loading && model.error === ""
        title: Texts.get("live_waiting")
    }
    LiveHint {
        visible: !view.hasPicture && !model.loading && model.error !== "" && model.unsupported
        icon: "camera"
        title: Texts.get("live_unavailable")
        detail: Texts.get("live_unavailable_hint")
    }
    LiveHint {
        visible: !view.hasPicture && !model.loading && model.error !== "" && !model.unsupported
        icon: "alert-circle-outline"
        iconColor: "#E57373"
        title: Texts.get("live_failed")
        detail: model.error
    }
    Rectangle {
        anchors.fill: parent
        visible: model.recovering && !view.frozen
        color: Theme.guestBar

        LiveHint {
            busy: true
            title: Texts.get("live_recovering")
        }
    }
}
