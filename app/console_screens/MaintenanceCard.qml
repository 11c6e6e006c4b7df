import QtQuick
import QtQuick.Layouts
import Kiosk.ConsoleScreens
import Kiosk.Ui

// Cleans up, after asking.
SectionCard {
    id: card

    required property MaintenanceModel model

    icon: "wrench"
    title: Texts.get("settings_maintenance")
    subtitle: Texts.get("settings_maintenance_en")

    RowLayout {
        spacing: 12

        AppButton {
            objectName: "clearAll"
            Layout.fillWidth: true
            Layout.preferredWidth: 1
            kind: AppButton.Outlined
            busy: card.model.cache.clearing
            icon.name: "delete-sweep"
            text: Texts.get("settings_clear_all")
            onClicked: clearDialog.open()
        }
        AppButton {
            objectName: "factoryReset"
            Layout.fillWidth: true
            Layout.preferredWidth: 1
            kind: AppButton.Outlined
            danger: true
            busy: card.model.resetting
            icon.name: "backup-restore"
            text: Texts.get("settings_factory_reset")
            onClicked: resetDialog.open()
        }
    }
    ConfirmDialog {
        id: clearDialog

        title: Texts.get("settings_clear_all")
        message: Texts.get("settings_clear_msg")
        confirmLabel: Texts.get("settings_clear")
        onConfirmed: card.model.cache.clear()
    }
    ConfirmDialog {
        id: resetDialog

        widest: 560
        danger: true
        title: Texts.get("settings_factory_reset")
        message: Texts.get("settings_reset_msg")
        confirmLabel: Texts.get("settings_reset")
        onConfirmed: card.model.reset()
    }
}
