import QtQuick
import Kiosk.CameraControl
import Kiosk.Ui

// How the camera takes the guests' photos.
SectionCard {
    id: card

    required property CameraSectionModel model

    icon: "camera"
    title: Texts.get("settings_camera_title")
    subtitle: Texts.get("settings_camera_subtitle")

    SettingRow {
        label: Texts.get("settings_camera_current")
        subtitle: Texts.get("settings_camera_select_hint")

        AppText {
            role: AppText.Strong
            color: card.model.cameraName ? Theme.text : Theme.textSecondary
            text: card.model.cameraName || Texts.get("common_not_selected")
        }
    }
    Line {}
    SettingRow {
        label: Texts.get("settings_camera_mirror")
        subtitle: Texts.get("settings_camera_mirror_hint")

        SettingsSwitch {
            objectName: "cameraMirrored"
            value: card.model.mirrored
            onChangeAsked: on => card.model.mirrored = on
        }
    }
    SettingRow {
        label: Texts.get("settings_camera_card")
        subtitle: card.model.saveToCard && !card.model.cardTested ? Texts.get("settings_camera_card_untested") : Texts.get("settings_camera_card_hint")

        SettingsSwitch {
            objectName: "cameraSaveToCard"
            value: card.model.saveToCard
            onChangeAsked: on => card.model.saveToCard = on
        }
    }
    SettingRow {
        label: Texts.get("settings_camera_stop_live")
        subtitle: Texts.get("settings_camera_stop_live_hint")

        SettingsSwitch {
            objectName: "cameraStopLiveView"
            value: card.model.stopLiveView
            onChangeAsked: on => card.model.stopLiveView = on
        }
    }
    SettingRow {
        label: Texts.get("settings_camera_auto_iso")
        subtitle: Texts.get(card.model.canSetIso ? "settings_camera_iso_hint" : "settings_camera_iso_missing")

        SettingsSwitch {
            objectName: "cameraAutoIso"
            enabled: card.model.canSetIso
            value: card.model.autoIso
            onChangeAsked: on => card.model.autoIso = on
        }
    }
    SettingRow {
        label: Texts.get("settings_camera_rotation")
        subtitle: Texts.get("settings_camera_rotation_hint")

        OptionSelector {
            objectName: "cameraRotation"
            options: [0, 90, 180, 270]
            labels: ({
                    0: "0°",
                    90: "90°",
                    180: "180°",
                    270: "270°"
                })
            value: card.model.rotation
            onChosen: degrees => card.model.rotation = degrees
        }
    }
}
