import QtQuick
import Kiosk.Cameras
import Kiosk.GuestScreens

// Guests see themselves over the whole page. A page that is covered by another one lets go of the camera.
Item {
    id: backdrop

    required property GuestCamera camera

    Loader {
        anchors.fill: parent
        active: backdrop.visible && backdrop.camera.cameraId !== ""
        sourceComponent: LiveCameraView {
            cameras: backdrop.camera.live
            cameraId: backdrop.camera.cameraId
            mirrored: backdrop.camera.mirrored
            filtered: true
        }
    }
}
