import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Beauty

// What happens with the settings: they are kept as a preset, or go to the one photo that they are for.
GridLayout {
    id: buttons

    required property BeautyPageModel model

    columns: 2
    columnSpacing: 10
    rowSpacing: 10

    AppButton {
        objectName: "cancelPhoto"
        Layout.fillWidth: true
        Layout.columnSpan: finish.Layout.columnSpan
        visible: buttons.model.forOnePhoto
        kind: AppButton.Outlined
        text: Texts.get("action_cancel")
        onClicked: buttons.model.cancel()
    }
    AppButton {
        id: finish

        objectName: "finishPhoto"
        Layout.fillWidth: true
        Layout.columnSpan: implicitWidth > buttons.width / 2 ? 2 : 1
        visible: buttons.model.forOnePhoto
        icon.name: "auto-fix"
        text: Texts.get("beauty_finish_photo")
        onClicked: buttons.model.finish()
    }
    AppButton {
        objectName: "savePreset"
        Layout.fillWidth: true
        visible: !buttons.model.forOnePhoto
        kind: AppButton.Outlined
        text: Texts.get("beauty_save_preset")
        onClicked: buttons.model.ownPreset ? overwrite.open() : buttons.model.overwritePreset()
    }
    AppButton {
        objectName: "saveAsPreset"
        Layout.fillWidth: true
        visible: !buttons.model.forOnePhoto
        kind: AppButton.Outlined
        text: Texts.get("beauty_save_as_preset")
        onClicked: name.ask("")
    }
    AppButton {
        objectName: "usePreset"
        Layout.fillWidth: true
        Layout.columnSpan: 2
        visible: !buttons.model.forOnePhoto
        icon.name: "check"
        text: Texts.get("beauty_use_preset")
        onClicked: buttons.model.usePreset()
    }

    TextEntryDialog {
        id: name

        title: Texts.get("beauty_save_as_title")
        hint: Texts.get("beauty_preset_hint")
        onEntered: text => buttons.model.saveAsPreset(text)
    }
    ConfirmDialog {
        id: overwrite

        title: Texts.get("beauty_overwrite", {
            name: buttons.model.presetNames[buttons.model.currentPreset]
        })
        onConfirmed: buttons.model.overwritePreset()
    }
}
