import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// One of several things to choose from, with what there is to know of it.
T.AbstractButton {
    id: row

    property string details
    property bool selected: false

    implicitWidth: 320
    implicitHeight: 60
    padding: 12

    Accessible.role: Accessible.RadioButton
    Accessible.checked: selected

    background: Rectangle {
        radius: Theme.radius
        color: row.selected || row.down ? Theme.brandTint : Theme.surface
        border.width: row.visualFocus ? 2 : 1
        border.color: row.selected || row.visualFocus ? Theme.brand : Theme.outline
    }
    contentItem: RowLayout {
        spacing: 12

        Icon {
            name: row.selected ? "radiobox-marked" : "radiobox-blank"
            color: row.selected ? Theme.brand : Theme.textMuted
        }
        ColumnLayout {
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Strong
                text: row.text
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: row.details
                elide: Text.ElideRight
            }
        }
    }
}
