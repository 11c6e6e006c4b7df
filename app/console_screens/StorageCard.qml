import QtQuick
import QtQuick.Layouts
import Kiosk.ConsoleScreens
import Kiosk.Ui

// Where photos lie, how they are numbered, and what the disk still takes.
SectionCard {
    id: card

    required property StorageCardModel model

    readonly property StorageModel storage: model.storage
    readonly property var prefixes: model.prefixes.prefixes
    readonly property color level: storage.diskUsed > 0.9 ? Theme.danger : Theme.success

    icon: "folder"
    title: Texts.get("settings_storage")
    subtitle: Texts.get("settings_storage_en")

    SettingRow {
        label: Texts.get("prefix_row")
        subtitle: Texts.get("prefix_row_hint", {
            desktop: card.prefixes[0],
            photographer: card.prefixes[1],
            cloud: card.prefixes[2],
            composed: card.prefixes[3]
        })

        AppButton {
            objectName: "edit-photo-number-prefixes"
            kind: AppButton.Outlined
            icon.name: "tag"
            text: Texts.get("prefix_set")
            onClicked: (prefixDialog.make() as PhotoPrefixDialog).open()
        }
    }
    Line {}
    SettingRow {
        label: Texts.get("settings_original_path")
        subtitle: card.storage.folder
    }
    NoteBox {
        objectName: "storageProblem"
        visible: text !== ""
        danger: true
        icon: "alert-circle-outline"
        text: card.storage.problem
    }
    WrappingRow {
        AppButton {
            objectName: "changeStorage"
            kind: AppButton.Outlined
            text: Texts.get("common_change")
            onClicked: (folders.make() as FileChooser).ask()
        }
        AppButton {
            enabled: card.storage.problem === ""
            kind: AppButton.Outlined
            icon.name: "folder-outline"
            text: Texts.get("settings_open_folder")
            onClicked: card.storage.openFolder()
        }
        AppButton {
            objectName: "restoreStorage"
            visible: card.storage.ownFolder
            kind: AppButton.Plain
            text: Texts.get("common_restore_default")
            onClicked: card.storage.restoreDefault()
        }
    }
    Remark {
        text: Texts.get("settings_storage_folders")
    }
    Rectangle {
        Layout.fillWidth: true
        implicitHeight: usage.implicitHeight + 28
        radius: Theme.radius
        color: Theme.page

        ColumnLayout {
            id: usage

            anchors.fill: parent
            anchors.margins: 14
            spacing: 8

            RowLayout {
                ColumnLayout {
                    spacing: 2

                    AppText {
                        objectName: "photoUsage"
                        role: AppText.Label
                        text: card.storage.measuring ? Texts.get("settings_loading") : Texts.get("settings_photo_usage", {
                            size: card.storage.used
                        })
                    }
                    AppText {
                        role: AppText.Secondary
                        text: card.storage.diskFree === "" ? Texts.get("settings_disk_loading") : Texts.get("settings_disk_free", {
                            free: card.storage.diskFree,
                            total: card.storage.diskTotal
                        })
                    }
                }
                Item {
                    Layout.fillWidth: true
                }
                TagBadge {
                    visible: card.storage.diskFree !== ""
                    text: Math.floor(card.storage.diskUsed * 100) + "%"
                    colour: card.level
                }
            }
            Rectangle {
                Layout.fillWidth: true
                implicitHeight: 8
                radius: 4
                color: Theme.track

                Rectangle {
                    width: parent.width * card.storage.diskUsed
                    height: parent.height
                    radius: 4
                    color: card.level
                }
            }
        }
    }
    SettingRow {
        label: Texts.get("settings_clear_cache")
        subtitle: Texts.get("settings_cache_hint")

        AppButton {
            objectName: "clearCache"
            kind: AppButton.Outlined
            busy: card.model.cache.clearing
            text: Texts.get("settings_clear")
            onClicked: clearDialog.open()
        }
    }
    DialogOnDemand {
        id: prefixDialog

        sourceComponent: PhotoPrefixDialog {
            model: card.model.prefixes
        }
    }
    DialogOnDemand {
        id: folders

        sourceComponent: FileChooser {
            title: Texts.get("settings_original_path")
            wanted: FileChooserModel.Folder
            startFolder: card.storage.folder
            onChosen: paths => card.storage.choose(paths[0])
        }
    }
    ConfirmDialog {
        id: clearDialog

        title: Texts.get("cache_question")
        message: Texts.get("cache_warning")
        confirmLabel: Texts.get("settings_clear")
        onConfirmed: card.model.cache.clear()
    }
}
