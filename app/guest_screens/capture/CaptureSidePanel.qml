import QtQuick
import QtQuick.Layouts
import Kiosk.GuestScreens
import Kiosk.Ui

// What to do next, and the tools between two photos.
Rectangle {
    id: panel

    required property CaptureScreenModel model
    required property bool templateShown // in place of the live picture

    readonly property CaptureTools tools: model.tools

    signal showTemplate(bool shown)

    objectName: "capture-sidebar-settings"
    implicitHeight: column.implicitHeight + 32
    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    component Tool: AppButton {
        Layout.fillWidth: true
        implicitHeight: 56
        visible: !panel.tools.recording.recording
        kind: AppButton.Outlined
        enabled: !panel.tools.locked
    }

    ColumnLayout {
        id: column

        x: 16
        y: 16
        width: parent.width - 32
        spacing: 10

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: Texts.get("capture_smile")
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            Layout.topMargin: -4
            Layout.bottomMargin: 6
            role: AppText.Secondary
            text: {
                if (panel.model.countdown > 0)
                    return Texts.get("capture_countdown_hint");
                return panel.model.shooting ? Texts.get("capture_hold_pose") : Texts.get("capture_ready_hint", {
                    seconds: panel.tools.countdownSeconds
                });
            }
            wrapMode: Text.Wrap
        }
        SoundPanel {
            Layout.fillWidth: true
            Layout.bottomMargin: 2
            visible: panel.tools.recording.chosen
            recording: panel.tools.recording
        }
        RecordModeSwitch {
            Layout.fillWidth: true
            visible: !panel.tools.locked
            recording: panel.tools.recording
        }
        DropDown {
            objectName: "cameraChooser"
            Layout.fillWidth: true
            implicitHeight: 56
            visible: panel.tools.cameraNames.length > 0 && !panel.tools.recording.recording
            enabled: !panel.tools.locked
            model: panel.tools.cameraNames
            currentIndex: panel.tools.cameraIndex
            onActivated: index => panel.tools.chooseCamera(index)
        }
        Tool {
            objectName: "capture-camera-settings"
            enabled: panel.tools.canAdjust
            icon.name: "tune"
            text: Texts.get("capture_camera_settings")
            onClicked: panel.tools.openSettings()
        }
        Tool {
            objectName: "mirrorToggle"
            ink: panel.tools.mirrored ? Theme.brandDark : Theme.text
            icon.name: "compare"
            text: Texts.get(panel.tools.mirrored ? "capture_mirror_on" : "capture_mirror_off")
            onClicked: panel.tools.mirrored = !panel.tools.mirrored
        }
        Tool {
            objectName: "templatePreviewToggle"
            icon.name: panel.templateShown ? "video" : "view-quilt"
            text: Texts.get(panel.templateShown ? "capture_live" : "capture_template_preview")
            onClicked: panel.showTemplate(!panel.templateShown)
        }
    }
}
