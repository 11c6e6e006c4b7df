import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// The microphone of a video.
Column {
    id: panel

    required property RecordingModel recording

    readonly property bool choosable: recording.sound && !recording.recording

    spacing: 10

    SettingRow {
        label: Texts.get("capture_audio_record")
        subtitle: panel.recording.recording ? Texts.get("capture_record_elapsed", {
            time: panel.recording.time
        }) : Texts.get("capture_audio_hint")

        SettingsSwitch {
            objectName: "recordSound"
            enabled: !panel.recording.recording && !panel.recording.busy
            value: panel.recording.sound
            onChangeAsked: value => panel.recording.sound = value
        }
    }
    DropDown {
        objectName: "microphoneChooser"
        width: parent.width
        implicitHeight: 56
        visible: panel.choosable && !panel.recording.microphonesUnknown
        enabled: !panel.recording.busy
        model: [Texts.get("capture_audio_default")].concat(panel.recording.microphones)
        currentIndex: panel.recording.microphone
        onActivated: index => panel.recording.microphone = index

        Accessible.name: Texts.get("capture_audio_device")
    }
    AppText {
        width: parent.width
        visible: panel.choosable && panel.recording.microphonesUnknown
        role: AppText.Secondary
        text: Texts.get("capture_audio_error")
        wrapMode: Text.Wrap
    }
    AppButton {
        visible: panel.choosable && panel.recording.microphonesUnknown
        kind: AppButton.Plain
        icon.name: "refresh"
        text: Texts.get("capture_audio_refresh")
        onClicked: panel.recording.findMicrophones()
    }
    ProgressLine {
        width: parent.width
        height: 5
        visible: panel.recording.sound && panel.recording.recording
        value: panel.recording.soundLevel
    }
    AppText {
        width: parent.width
        role: AppText.Secondary
        visible: !panel.recording.recording || panel.recording.sound
        text: Texts.get(panel.recording.recording ? "capture_audio_level" : "capture_video_quality")
        wrapMode: Text.Wrap
    }
}
