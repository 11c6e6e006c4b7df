import QtQuick
import QtQuick.Layouts
import Kiosk.GuestScreens
import Kiosk.Ui

// Starts a video, ends it, or drops it.
RowLayout {
    id: row

    required property RecordingModel recording
    property bool large: false // over the live picture

    spacing: 8

    AppButton {
        objectName: "recordButton"
        Layout.fillWidth: true
        implicitHeight: row.large ? 80 : 64 // it stays there while the guests look at themselves
        font.pixelSize: row.large ? 28 : 18
        danger: true
        busy: row.recording.busy && !row.recording.held
        enabled: !row.recording.busy && row.recording.available
        icon.name: row.recording.recording ? "stop" : "record"
        text: {
            if (row.recording.held)
                return Texts.get("capture_video_held");
            if (row.recording.busy)
                return Texts.get("capture_processing");
            return row.recording.recording ? Texts.get("capture_record_stop", {
                time: row.recording.time
            }) : Texts.get("capture_record_start");
        }
        onClicked: row.recording.press()
    }
    CaptureBarButton {
        objectName: "recordCancel"
        implicitHeight: 64
        visible: row.recording.recording
        overPicture: row.large
        icon.name: "close"
        onClicked: row.recording.cancel()

        Accessible.name: Texts.get("capture_record_cancel")
    }
}
