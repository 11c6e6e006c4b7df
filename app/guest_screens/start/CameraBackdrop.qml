import QtQuick
import Kiosk.Cameras
import Kiosk.GuestScreens

// Guests see themselves over the whole page.
Item {
    id: backdrop

    required property GuestCamera camera

    LiveCameraView {
        anchors.fill: parent
        visible: backdrop.camera.cameraId !== ""
        cameras: backdrop.camera.live
        cameraId: backdrop.camera.cameraId
        mirrored: backdrop.camera.mirrored
        filtered: true
    }
}
