import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Beauty

// The kept settings, and when they are used.
CollapsibleSection {
    id: tab

    required property BeautyPageModel model

    readonly property var storedNames: model.presetNames
    readonly property var names: storedNames.map((name, i) => i < model.systemPresets ? Texts.get("beauty_preset_" + i) : name)

    objectName: "section-preset"
    icon: "bookmark-outline"
    title: Texts.get("beauty_tab_preset")
    expanded: model.isOpen("preset")
    onToggled: open => model.setOpen("preset", open)

    NoteBox {
        visible: !tab.model.autoBeauty
        icon: "alert-outline"
        text: Texts.get("beauty_auto_off")
    }
    AppButton {
        objectName: "turnBeautyOn"
        visible: !tab.model.autoBeauty
        text: Texts.get("beauty_turn_on")
        onClicked: tab.model.setAutoBeauty(true)
    }
    SettingRow {
        label: Texts.get("beauty_preset")

        DropDown {
            objectName: "presetChoice"
            width: Math.min(220, tab.width - 130)
            model: tab.names
            icons: tab.names.map((name, i) => i < tab.model.systemPresets ? "check-circle" : "account")
            currentIndex: tab.model.currentPreset
            onActivated: index => tab.model.choosePreset(index)
        }
    }
    SettingRow {
        label: Texts.get("beauty_auto")

        SettingsSwitch {
            objectName: "autoBeauty"
            value: tab.model.autoBeauty
            onChangeAsked: on => tab.model.setAutoBeauty(on)
        }
    }
    SettingRow {
        label: Texts.get("beauty_auto_filter")

        SettingsSwitch {
            objectName: "autoFilter"
            value: tab.model.autoFilter
            onChangeAsked: on => tab.model.setAutoFilter(on)
        }
    }
    SettingRow {
        label: Texts.get("beauty_preview_follow")

        SettingsSwitch {
            objectName: "previewFollow"
            value: tab.model.previewFollow
            onChangeAsked: on => tab.model.setPreviewFollow(on)
        }
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: Texts.get("beauty_follow_note")
        wrapMode: Text.Wrap
    }
    AppText {
        objectName: "presetState"
        Layout.fillWidth: true
        role: AppText.Label
        text: Texts.get(tab.model.ownPreset ? "beauty_current_own" : "beauty_current_system", {
            name: tab.names[tab.model.currentPreset]
        })
        elide: Text.ElideRight
    }
}
