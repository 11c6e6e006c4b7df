import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.ConsoleScreens

// Compares pages for a lying and a standing screen. Nothing changes before it is saved.
PageColumn {
    id: page

    required property ScreenLayoutModel model

    PageHeader {
        title: Texts.get("layout_title")
        subtitle: Texts.get("layout_subtitle")
        leading: BackButton {
            onClicked: page.model.back()
        }
    }
    Column {
        width: parent.width
        spacing: 4

        AppText {
            role: AppText.Section
            text: Texts.get("layout_choose")
        }
        AppText {
            width: parent.width
            role: AppText.Secondary
            text: Texts.get("layout_select_hint")
            wrapMode: Text.Wrap
        }
    }
    Row {
        width: parent.width
        spacing: Theme.gap

        Repeater {
            model: [false, true]
            delegate: LayoutOptionCard {
                required property bool modelData

                width: (parent.width - Theme.gap) / 2
                enabled: !page.model.saving
                portrait: modelData
                sample: page.model.sample
                selected: page.model.portrait === modelData
                onClicked: page.model.portrait = modelData
            }
        }
    }
    RowLayout {
        width: parent.width

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: Texts.get("layout_preview")
        }
        AppText {
            role: AppText.Label
            text: page.model.portrait ? "9 : 16" : "16 : 9"
        }
    }
    LayoutPreview {
        width: parent.width
        height: Math.max(240, Math.min(0.38 * page.height, 440))
        portrait: page.model.portrait
        sample: page.model.sample
    }
    NoteBox {
        text: Texts.get("layout_notice")
    }
    RowLayout {
        width: parent.width
        spacing: 12

        AppButton {
            objectName: "layout-preview"
            Layout.fillWidth: true
            Layout.preferredWidth: 1
            implicitHeight: 52
            kind: AppButton.Outlined
            enabled: !page.model.saving
            icon.name: "eye"
            text: Texts.get("layout_preview_action")
            onClicked: preview.open()
        }
        AppButton {
            objectName: "layout-save"
            Layout.fillWidth: true
            Layout.preferredWidth: 2
            implicitHeight: 52
            enabled: !page.model.saving
            icon.name: "check"
            text: page.model.saving ? Texts.get("layout_saving") : Texts.get("layout_apply")
            onClicked: page.model.save()
        }
    }
    LayoutPreviewDialog {
        id: preview

        portrait: page.model.portrait
        sample: page.model.sample
    }
}
