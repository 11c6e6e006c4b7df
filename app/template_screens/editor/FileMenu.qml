import QtQuick
import Kiosk.TemplateScreens
import Kiosk.Ui

// Templates and pictures from files and to them, and what is seldom needed.
IconButton {
    id: button

    required property TemplateEditorModel model

    signal deleteAsked

    objectName: "fileMenu"
    icon.name: "dots-vertical"
    text: Texts.get("tpl_files")
    highlighted: menu.visible
    onClicked: menu.open()

    component Entry: AppButton {
        signal picked

        width: 196
        height: 48
        kind: AppButton.Plain
        onClicked: {
            menu.close();
            picked();
        }
    }

    MenuPopup {
        id: menu

        x: button.width - width
        y: button.height
        width: 204
        height: column.implicitHeight + 8
        focus: true

        contentItem: Column {
            id: column

            Entry {
                objectName: "importTemplate"
                icon.name: "file-import"
                text: Texts.get("tpl_import")
                onPicked: {
                    templateFile.startFolder = button.model.files.exportFolder(); // hidden among the program's data
                    templateFile.ask();
                }
            }
            Entry {
                objectName: "uploadAssets"
                icon.name: "image-multiple"
                text: Texts.get("tpl_upload")
                onPicked: assetFiles.ask()
            }
            Entry {
                objectName: "exportTemplate"
                icon.name: "file-export"
                text: Texts.get("tpl_export")
                onPicked: button.model.files.exportTemplate()
            }
            Line {}
            Entry {
                objectName: "resetLayout"
                icon.name: "backup-restore"
                text: Texts.get("tpl_reset")
                onPicked: reset.open()
            }
            Entry {
                objectName: "deleteFromMenu"
                danger: true
                icon.name: "delete"
                text: Texts.get("tpl_delete_current")
                onPicked: button.deleteAsked()
            }
        }
    }
    FileChooser {
        id: templateFile

        title: Texts.get("tpl_import")
        endings: ["json"]
        onChosen: paths => button.model.files.importTemplate(paths[0])
    }
    FileChooser {
        id: assetFiles

        title: Texts.get("tpl_upload")
        wanted: FileChooserModel.Files
        endings: ["png", "jpg", "jpeg", "webp"]
        onChosen: paths => button.model.files.addAssets(paths)
    }
    ConfirmDialog {
        id: reset

        title: Texts.get("tpl_reset_ask")
        message: Texts.get("tpl_reset_hint")
        confirmLabel: Texts.get("tpl_reset_done")
        onConfirmed: button.model.reset()
    }
}
