import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// The font of the selected text: ours, or one that the operator brings.
ColumnLayout {
    id: picker

    required property TemplateEditorModel model
    readonly property EditorFonts fonts: model.fonts

    Layout.fillWidth: true
    spacing: 6

    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("tpl_font")
        }
        IconButton {
            objectName: "deleteFont"
            visible: picker.fonts.imported.number !== undefined
            icon.name: "delete"
            text: Texts.get("tpl_font_delete")
            onClicked: deletion.open()
        }
        AppButton {
            objectName: "importFonts"
            kind: AppButton.Plain
            icon.name: "plus"
            text: Texts.get("tpl_font_import")
            onClicked: confirmation.open()
        }
    }
    DropDown {
        id: choice

        objectName: "fontFamily"
        Layout.fillWidth: true
        model: picker.fonts.choices.map(font => font.key ? Texts.get(font.key, {
                name: font.name
            }) : font.name)
        heading: picker.fonts.choices.findIndex(font => font.key === "tpl_font_heading")
        currentIndex: Math.max(0, picker.fonts.choices.findIndex(font => font.family === picker.fonts.family))
        onActivated: index => {
            if (index !== choice.heading)
                picker.model.setElement({
                    "fontFamily": picker.fonts.choices[index].family || null
                });
        }
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        font.pixelSize: 11
        text: Texts.get(picker.fonts.hint.key, picker.fonts.hint)
        wrapMode: Text.Wrap
    }
    ConfirmDialog {
        id: confirmation

        title: Texts.get("tpl_font_import")
        message: Texts.get("tpl_font_import_hint")
        confirmLabel: Texts.get("tpl_choose_files")
        onConfirmed: files.ask()
    }
    FileChooser {
        id: files

        title: Texts.get("tpl_font_import")
        wanted: FileChooserModel.Files
        endings: ["ttf", "otf"]
        onChosen: paths => picker.fonts.importFonts(paths)
    }
    ConfirmDialog {
        id: deletion

        danger: true
        title: Texts.get("tpl_font_delete_title")
        message: Texts.get("tpl_font_delete_hint", {
            name: picker.fonts.imported.name ?? ""
        })
        confirmLabel: Texts.get("tpl_delete_done")
        onConfirmed: picker.fonts.deleteImported(picker.fonts.imported.number)
    }
}
