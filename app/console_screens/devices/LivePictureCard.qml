import QtQuick
import QtQuick.Layouts
import Kiosk.Cameras
import Kiosk.ConsoleScreens
import Kiosk.Ui

// What the chosen camera sees, whole.
SectionCard {
    id: card

    required property DevicesPageModel model

    icon: "video"
    title: Texts.get("devices_live")
    subtitle: model.cameraName || Texts.get("devices_live_none")

    Rectangle {
        Layout.fillWidth: true
        implicitHeight: width / 1.5
        radius: Theme.radius
        color: Theme.guestPage

        LiveCameraView {
            anchors.fill: parent
            anchors.margins: 6
            visible: card.model.cameraId !== ""
            cameras: card.model.live
            cameraId: card.model.cameraId
            fit: Image.PreserveAspectFit
        }
        Icon {
            anchors.centerIn: parent
            visible: card.model.cameraId === ""
            name: "video-off"
            size: 48
            color: Theme.guestHint
        }
    }
    RowLayout {
        spacing: 8

        Icon {
            name: "relative-scale"
            size: 16
            color: Theme.textMuted
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("devices_live_hint")
            wrapMode: Text.Wrap
        }
    }
}
