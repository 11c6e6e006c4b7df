import QtQuick
import Kiosk.TemplateScreens
import Kiosk.Ui

PageHeader {
    id: header

    required property TemplateLibraryModel model
    readonly property string current: model.currentName.length > 8 ? model.currentName.slice(0, 8) + "…" : model.currentName

    readonly property string widest: "宽".repeat(8) + "…" // a name that comes with a tap moves no button, nor the page below

    signal newAsked

    title: Texts.get("tpl_library")
    subtitle: "Template Library"
    leading: BackButton {
        onClicked: header.model.back()
    }

    AppButton {
        objectName: "openAiTemplate"
        icon.name: "auto-fix"
        text: Texts.get("ai_tpl_title")
        onClicked: header.model.openAi()
    }
    AppButton {
        objectName: "newTemplate"
        kind: AppButton.Outlined
        icon.name: "plus"
        text: Texts.get("tpl_new")
        onClicked: header.newAsked()
    }
    AppButton {
        objectName: "duplicateTemplate"
        kind: AppButton.Plain
        minimumWidth: Math.ceil(letters.advanceWidth(Texts.get("lib_duplicate_one", {
            name: header.widest
        }))) + 24
        text: header.current === "" ? Texts.get("lib_duplicate") : Texts.get("lib_duplicate_one", {
            name: header.current
        })
        onClicked: header.model.duplicate()
    }
    AppButton {
        objectName: "publishTemplate"
        kind: AppButton.Plain
        minimumWidth: Math.ceil(letters.advanceWidth(Texts.get("lib_publish_one", {
            name: header.widest
        }))) + 50 // with its icon
        busy: header.model.publishing
        icon.name: "cloud-upload"
        text: busy ? Texts.get("lib_publishing") : header.current === "" ? Texts.get("lib_publish") : Texts.get("lib_publish_one", {
            name: header.current
        })
        onClicked: header.model.publish()
    }
    AppButton {
        kind: AppButton.Plain
        text: Texts.get("tpl_import")
        onClicked: header.model.tell("选择模板文件...")
    }
    AppButton {
        objectName: "batchImport"
        kind: AppButton.Outlined
        icon.name: "image-multiple"
        text: Texts.get("lib_batch")
        onClicked: header.model.openBatch()
    }
    AppButton {
        kind: AppButton.Plain
        text: Texts.get("lib_assets", {
            count: header.model.assets
        })
        onClicked: header.model.tell("选择素材文件...")
    }
    AppButton {
        objectName: "delete-templates-button"
        visible: !header.model.selecting
        kind: AppButton.Outlined
        danger: true
        enabled: header.model.total > 1
        text: Texts.get("tpl_delete")
        onClicked: header.model.toggleSelecting()
    }
    AppButton {
        objectName: "delete-templates-confirm"
        visible: header.model.selecting
        danger: true
        enabled: header.model.selected > 0
        text: enabled ? Texts.get("lib_delete_some", {
            count: header.model.selected
        }) : Texts.get("lib_delete_choose")
        onClicked: if (header.model.mayDelete())
            deletion.open()
    }
    AppButton {
        objectName: "leaveSelecting"
        visible: header.model.selecting
        kind: AppButton.Plain
        text: Texts.get("action_cancel")
        onClicked: header.model.toggleSelecting()
    }
    FontMetrics {
        id: letters

        font.pixelSize: 14
        font.weight: Font.Medium
    }
    ConfirmDialog {
        id: deletion

        danger: true
        title: Texts.get("lib_delete_ask")
        message: Texts.get("lib_delete_hint", {
            count: header.model.selected
        })
        confirmLabel: Texts.get("lib_delete_some", {
            count: header.model.selected
        })
        onConfirmed: header.model.deleteSelected()
    }
}
