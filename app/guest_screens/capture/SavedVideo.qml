import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// The video that has just been saved.
Rectangle {
    id: panel

    required property RecordingModel recording

    signal leave

    color: "#F5121212"

    MouseArea { // nothing below it can be touched
        anchors.fill: parent
    }
    CaptureBarButton {
        objectName: "savedVideoLeave"
        x: parent.width - width - 20
        y: 8
        icon.name: "close"
        text: Texts.get("capture_exit_group")
        onClicked: panel.leave()
    }
    Column {
        anchors.centerIn: parent
        width: Math.min(600, parent.width - 40)
        spacing: 16

        Icon {
            anchors.horizontalCenter: parent.horizontalCenter
            name: "check-circle"
            size: 56
            color: "#4CAF50"
        }
        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            role: AppText.Title
            text: Texts.get("capture_video_saved")
            color: Theme.guestText
        }
        PictureView {
            anchors.horizontalCenter: parent.horizontalCenter
            width: Math.min(420, parent.width)
            height: 236
            picture: panel.recording.savedCover
        }
        AppText {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            role: AppText.Small
            text: panel.recording.savedPath
            color: Theme.guestHint
            wrapMode: Text.WrapAnywhere
            maximumLineCount: 4
            elide: Text.ElideRight
        }
        AppButton {
            objectName: "savedVideoDone"
            anchors.horizontalCenter: parent.horizontalCenter
            implicitWidth: 260
            implicitHeight: 64
            font.pixelSize: 18
            icon.name: "check"
            text: Texts.get("capture_video_done")
            onClicked: panel.recording.closeSaved()
        }
    }
}
