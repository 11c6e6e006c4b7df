import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// Beside the live picture: the photos of this session, and the button that takes them.
Item {
    id: panel

    required property CaptureScreenModel model

    Flickable {
        anchors.fill: parent
        anchors.bottomMargin: start.height + 12
        contentHeight: photos.implicitHeight
        boundsBehavior: Flickable.StopAtBounds
        clip: true

        PhotoPanel {
            id: photos

            width: parent.width
            model: panel.model
        }
    }
    AppButton {
        id: start

        objectName: "shutterButton"
        anchors.bottom: parent.bottom
        width: parent.width
        implicitHeight: 64
        font.pixelSize: 18
        enabled: panel.model.canShoot
        icon.name: panel.model.busy ? "timer-sand" : "camera"
        text: panel.model.busy ? Texts.get("capture_busy") : Texts.get("capture_start")
        onClicked: panel.model.shoot(this)
    }
}
