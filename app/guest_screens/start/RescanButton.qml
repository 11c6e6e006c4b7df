import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

AppButton {
    required property GuestCamera camera

    objectName: "rescanCameras"
    implicitHeight: 52
    horizontalPadding: 26
    font.pixelSize: 17
    busy: camera.rescanning
    icon.name: "refresh"
    text: camera.rescanning ? Texts.get("welcome_scanning") : Texts.get("welcome_rescan")
    onClicked: camera.rescan()
}
