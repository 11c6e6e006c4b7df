import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// In the settings: whether photos go to the store's cloud by themselves, and which.
SectionCard {
    id: card

    required property VendorCloudModel model

    readonly property var kinds: model.chosenKinds
    readonly property bool showsNothing: !kinds.includes("beauty") && !kinds.includes("composed")

    icon: "cloud-upload"
    title: Texts.get("settings_cloud_live")
    subtitle: Texts.get("settings_cloud_live_hint")

    Column { // a layout would keep the heights that texts have before they find their width
        Layout.fillWidth: true
        spacing: 16

        SettingRow {
            label: Texts.get("settings_cloud_enable")
            subtitle: Texts.get("settings_cloud_enable_hint")

            SettingsSwitch {
                objectName: "cloudOn"
                value: card.model.on
                onChangeAsked: on => card.model.switchOn(on)
            }
        }
        SettingRow {
            visible: card.model.on
            label: Texts.get("settings_live_mode")
            subtitle: Texts.get("settings_live_hint")

            SettingsSwitch {
                objectName: "cloudLive"
                value: card.model.live
                onChangeAsked: live => card.model.switchLive(live)
            }
        }
        AppText {
            objectName: "liveWarning"
            width: parent.width
            visible: card.model.on && card.model.live && card.showsNothing
            role: AppText.Secondary
            color: Theme.warning
            text: Texts.get("settings_live_choose_upload")
            wrapMode: Text.Wrap
        }
        UploadKinds {
            model: card.model
        }
        AppButton {
            objectName: "testConnection"
            kind: AppButton.Outlined
            busy: card.model.testing
            icon.name: "link"
            text: card.model.testing ? Texts.get("settings_connection_testing") : Texts.get("settings_connection_test")
            onClicked: card.model.testConnection()
        }
        UploadQueuePanel {
            width: parent.width
            model: card.model
        }
    }
}
