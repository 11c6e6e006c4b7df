import QtQuick
import Kiosk.Cameras
import Kiosk.Ui

// The live picture of the tried camera, or what to do to get it.
Rectangle {
    id: card

    required property CameraTestModel model

    color: Theme.guestPage
    clip: true

    Loader {
        id: live

        anchors.fill: parent
        active: card.model.pictureId !== ""

        sourceComponent: LiveCameraView {
            objectName: "testPicture"
            cameras: card.model.cameras
            cameraId: card.model.pictureId
            fit: Image.PreserveAspectFit
        }
    }
    Binding {
        target: card.model
        property: "hasPicture"
        value: (live.item as LiveCameraView)?.hasPicture ?? false
    }
    LiveHint {
        visible: !live.active
        icon: "camera"
        title: card.model.hint
    }
}
