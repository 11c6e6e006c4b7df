import QtQuick
import Kiosk.Ui

// What to do when the booth has no camera.
Column {
    id: page

    signal search
    signal leave

    Icon {
        anchors.horizontalCenter: parent.horizontalCenter
        name: "video-off"
        size: 72
        color: Theme.guestHint
    }
    AppText {
        anchors.horizontalCenter: parent.horizontalCenter
        topPadding: 20
        role: AppText.Title
        text: Texts.get("capture_no_camera")
        color: Theme.guestText
    }
    AppText {
        anchors.horizontalCenter: parent.horizontalCenter
        topPadding: 8
        bottomPadding: 24
        text: Texts.get("capture_no_camera_hint")
        color: Theme.guestHint
    }
    AppButton {
        objectName: "searchCameras"
        anchors.horizontalCenter: parent.horizontalCenter
        implicitWidth: 260
        implicitHeight: 64
        font.pixelSize: 18
        icon.name: "refresh"
        text: Texts.get("capture_rescan")
        onClicked: page.search()
    }
    Item {
        width: 1
        height: 12
    }
    AppButton {
        objectName: "noCameraBack"
        anchors.horizontalCenter: parent.horizontalCenter
        implicitWidth: 260
        implicitHeight: 64
        font.pixelSize: 18
        kind: AppButton.Outlined
        icon.name: "arrow-left"
        text: "返回首页"
        onClicked: page.leave()
    }
}
