import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// One of the library's pictures.
Dialog {
    id: dialog

    required property EditorFiles files

    signal chosen(string id)

    widest: 480

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            role: AppText.Section
            text: Texts.get("tpl_choose_picture")
        }
        GridView {
            id: grid

            Layout.fillWidth: true
            implicitHeight: 350
            cellWidth: Math.floor(width / 3)
            cellHeight: cellWidth
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: dialog.visible ? dialog.files.assets : []
            delegate: T.AbstractButton {
                id: cell

                required property var modelData

                objectName: "asset-" + modelData.name
                width: grid.cellWidth - 6
                height: grid.cellHeight - 6
                padding: 4
                text: modelData.name
                onClicked: {
                    dialog.chosen(modelData.id);
                    dialog.close(); // last: it takes the cells away, with this one
                }

                background: Rectangle {
                    radius: Theme.radius
                    color: cell.down ? Theme.brandTint : Theme.surface
                    border.width: cell.visualFocus ? 2 : 1
                    border.color: cell.visualFocus ? Theme.brand : Theme.outline
                }
                contentItem: AssetView {
                    preview: cell.modelData.preview
                }
            }

            EmptyStatePanel {
                anchors.centerIn: parent
                visible: grid.count === 0
                icon: "image-multiple"
                title: Texts.get("tpl_no_assets")
            }
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "uploadFromPicker"
                icon.name: "upload"
                text: Texts.get("tpl_upload_short")
                onClicked: {
                    dialog.close();
                    upload.ask();
                }
            }
        }
    }
    FileChooser {
        id: upload

        title: Texts.get("tpl_upload")
        wanted: FileChooserModel.Files
        endings: ["png", "jpg", "jpeg", "webp"]
        onChosen: paths => dialog.files.addAssets(paths)
    }
}
