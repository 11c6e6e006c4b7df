import QtQuick
import QtQuick.Layouts
import Kiosk.GuestScreens
import Kiosk.Ui

// Starts a video and ends it. Beside the live picture it can also be dropped.
RowLayout {
    id: row

    required property RecordingModel recording
    property bool overPicture: false

    readonly property string label: {
        if (row.recording.held)
            return Texts.get("capture_video_held");
        if (row.recording.busy)
            return Texts.get("capture_processing");
        return row.recording.recording ? Texts.get("capture_record_stop", {
            time: row.recording.time
        }) : Texts.get("capture_record_start");
    }

    spacing: 4

    GuestActionButton {
        objectName: "recordButton"
        Layout.fillWidth: true
        implicitHeight: 116
        room: row.width
        visible: row.overPicture
        enabled: row.recording.ready
        icon.name: row.recording.recording ? "stop" : "video"
        trailingIcon: row.recording.recording ? "stop" : "arrow-right"
        text: row.label
        subtitle: row.recording.recording ? "Stop Recording" : "Start Recording"
        onClicked: row.recording.press()
    }
    AppButton {
        readonly property bool narrow: width < 200

        objectName: "recordButton"
        Layout.fillWidth: true
        implicitHeight: 64
        horizontalPadding: narrow ? 6 : 18
        font.pixelSize: !narrow ? 18 : row.label.length > 16 ? 12 : 15
        visible: !row.overPicture
        danger: true
        busy: row.recording.busy && !row.recording.held
        enabled: row.recording.recording || (row.recording.ready && row.recording.available)
        icon.name: narrow ? "" : row.recording.recording ? "stop" : "record"
        text: row.label
        onClicked: row.recording.press()
    }
    CaptureBarButton {
        objectName: "recordCancel"
        implicitHeight: 64
        visible: row.recording.recording && !row.overPicture
        overPicture: false
        icon.name: "close"
        onClicked: row.recording.cancel()

        Accessible.name: Texts.get("capture_record_cancel")
    }
}
