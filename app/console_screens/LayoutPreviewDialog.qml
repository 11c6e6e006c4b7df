import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

Dialog {
    id: dialog

    required property bool portrait
    required property url sample

    widest: 840
    height: Math.min(700, room.height)

    contentItem: ColumnLayout {
        spacing: 16

        RowLayout {
            AppText {
                Layout.fillWidth: true
                role: AppText.Heading
                text: dialog.portrait ? Texts.get("layout_preview_portrait") : Texts.get("layout_preview_landscape")
            }
            AppButton {
                objectName: "layout-preview-close"
                kind: AppButton.Plain
                icon.name: "close"
                text: Texts.get("layout_close_preview")
                onClicked: dialog.close()
            }
        }
        LayoutPreview {
            Layout.fillWidth: true
            Layout.fillHeight: true
            portrait: dialog.portrait
            sample: dialog.sample
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("layout_preview_notice")
            wrapMode: Text.Wrap
        }
    }
}
