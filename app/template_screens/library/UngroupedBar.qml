import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// Stands above the templates that lie in no folder, and shows or hides them.
T.AbstractButton {
    id: bar

    required property int count
    required property bool unfolded

    objectName: "unfoldUngrouped"
    text: Texts.get("tpl_ungrouped")

    background: Rectangle {
        radius: Theme.radius
        color: bar.down ? Theme.brandTint : Theme.surface
        border.color: bar.visualFocus ? Theme.brand : Theme.outline
    }
    contentItem: Item {
        RowLayout {
            x: 12
            width: parent.width - 24
            height: 48
            spacing: 8

            Icon {
                name: bar.unfolded ? "chevron-down" : "chevron-right"
            }
            Icon {
                name: "folder"
                color: Theme.brand
            }
            AppText {
                role: AppText.Label
                text: bar.text
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: Texts.get("lib_templates", {
                    count: bar.count
                })
            }
            AppText {
                role: AppText.Small
                color: Theme.brand
                text: bar.unfolded ? Texts.get("lib_fold") : Texts.get("lib_unfold")
            }
        }
    }
}
