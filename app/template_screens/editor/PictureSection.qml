import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// The picture of the selected element, and the openings in it.
Column {
    id: section

    required property TemplateEditorModel model
    readonly property string assetId: model.element.assetPath ?? ""
    readonly property var asset: {
        const found = model.files.asset(assetId);
        return found.id ? found : null;
    }

    spacing: 16

    PanelBox {
        title: Texts.get("tpl_picture_title")

        Rectangle {
            Layout.fillWidth: true
            implicitHeight: 96
            radius: Theme.radius
            color: section.asset ? "#33342F" : Theme.surface

            Loader {
                anchors.fill: parent
                anchors.margins: 4
                active: section.asset !== null
                sourceComponent: AssetView {
                    preview: section.asset.preview
                }
            }
            AppText {
                anchors.centerIn: parent
                visible: section.asset === null
                role: AppText.Small
                text: Texts.get("tpl_no_picture")
            }
        }
        AppText {
            Layout.fillWidth: true
            visible: text !== ""
            role: AppText.Small
            text: section.asset?.name ?? ""
            elide: Text.ElideMiddle
        }
        RowLayout {
            AppButton {
                objectName: "chooseAsset"
                Layout.fillWidth: true
                kind: AppButton.Outlined
                icon.name: "image-multiple"
                text: Texts.get("tpl_choose_picture")
                onClicked: picker.open()
            }
            IconButton {
                objectName: "clearAsset"
                enabled: section.asset !== null
                icon.name: "close"
                color: Theme.danger
                text: Texts.get("tpl_clear_picture")
                onClicked: section.model.setElement({
                    "assetPath": null
                })
            }
        }
    }
    PanelBox {
        light: true
        title: Texts.get("tpl_cutout_title")

        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("tpl_cutout_hint")
            wrapMode: Text.Wrap
        }
        AppButton {
            objectName: "cutOutSlots"
            Layout.fillWidth: true
            busy: section.model.slotSearch.busy
            enabled: section.asset !== null
            icon.name: "auto-fix"
            text: busy ? Texts.get("tpl_working") : Texts.get("tpl_cutout")
            onClicked: section.model.slotSearch.searchSelected()
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            font.pixelSize: 11
            text: section.asset ? Texts.get("tpl_cutout_more") : Texts.get("tpl_cutout_none")
            wrapMode: Text.Wrap
        }
        AppButton {
            objectName: "exportPng"
            Layout.fillWidth: true
            visible: section.assetId.startsWith("asset-cut-")
            kind: AppButton.Plain
            icon.name: "download"
            text: Texts.get("tpl_export_png")
            onClicked: pngFile.ask()
        }
    }
    AssetPicker {
        id: picker

        files: section.model.files
        onChosen: id => section.model.files.showAsset(id)
    }
    FileChooser {
        id: pngFile

        title: Texts.get("tpl_export_png")
        wanted: FileChooserModel.NewFile
        endings: ["png"]
        suggestedName: section.model.files.pngNameOf(section.assetId)
        onChosen: paths => section.model.files.exportPng(section.assetId, paths[0])
    }
}
