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
        anchors.fill: parent
        active: card.model.showsPicture
        sourceComponent: card.model.pictureFromRunner ? fromRunner : live
    }
    LiveHint {
        visible: !card.model.showsPicture
        icon: "camera"
        title: card.model.hint
    }

    Component {
        id: live

        LiveCameraView {
            objectName: "testPicture"
            cameras: card.model.cameras
            cameraId: card.model.currentId
            fit: Image.PreserveAspectFit
        }
    }
    Component {
        id: fromRunner

        Item {
            id: place

            Component.onCompleted: card.model.cameras.placeRunnerPreview(place)
        }
    }
}
