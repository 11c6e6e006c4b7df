import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.Gallery

Dialog {
    id: dialog

    signal chosen(int kind)

    widest: 440

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            role: AppText.Heading
            text: Texts.get("import_photos")
        }
        AppText {
            role: AppText.Secondary
            text: Texts.get("import_choose_kind")
        }
        Repeater {
            model: [["image", "single", ImportModel.Single], ["grid", "collage", ImportModel.Collage], ["view-module", "batch", ImportModel.Batch]]
            delegate: T.AbstractButton {
                id: tile

                required property var modelData

                objectName: "import-" + modelData[1]
                Layout.fillWidth: true
                implicitHeight: 56
                onClicked: {
                    dialog.close();
                    dialog.chosen(modelData[2]);
                }

                background: Rectangle {
                    radius: Theme.cardRadius
                    color: tile.down ? Theme.track : Theme.brandTint
                    border.width: tile.visualFocus ? 2 : 0
                    border.color: Theme.brandDark
                }
                contentItem: RowLayout {
                    spacing: 14

                    Icon {
                        Layout.leftMargin: 16
                        name: tile.modelData[0]
                        size: 24
                        color: Theme.brand
                    }
                    AppText {
                        Layout.fillWidth: true
                        role: AppText.Strong
                        text: Texts.get("import_" + tile.modelData[1])
                    }
                }
            }
        }
        Line {
            Layout.fillWidth: true
        }
        AppButton {
            Layout.alignment: Qt.AlignRight
            kind: AppButton.Plain
            text: Texts.get("action_cancel")
            onClicked: dialog.close()
        }
    }
}
