import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// One of the two ways in which the pages can stand.
T.AbstractButton {
    id: card

    required property bool portrait
    required property bool selected
    required property url sample

    objectName: "layout-option-" + (portrait ? "portrait" : "landscape")
    implicitHeight: 156 + 16 + 24 + 2 * padding
    padding: 16
    text: portrait ? Texts.get("layout_portrait") : Texts.get("layout_landscape")

    Accessible.role: Accessible.RadioButton
    Accessible.checked: selected

    background: Rectangle {
        radius: 20
        color: card.down ? Theme.page : Theme.surface
        border.width: card.selected || card.visualFocus ? 2 : 1
        border.color: card.visualFocus ? Theme.brandDark : card.selected ? Theme.brand : Theme.outline
    }
    contentItem: ColumnLayout {
        spacing: 16

        LayoutPreview {
            Layout.fillWidth: true
            Layout.preferredHeight: 156
            portrait: card.portrait
            sample: card.sample
        }
        RowLayout {
            AppText {
                Layout.fillWidth: true
                role: AppText.Section
                text: card.text
                color: card.selected ? Theme.brand : Theme.text
                elide: Text.ElideRight
            }
            Icon {
                name: card.selected ? "check-circle" : "checkbox-blank-circle-outline"
                color: card.selected ? Theme.brand : Theme.textMuted
            }
        }
    }
}
