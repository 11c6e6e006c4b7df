import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T

// One of several choices on a dark page; `option` is {id, name, detail}.
T.AbstractButton {
    id: row

    required property var option
    property bool selected: false

    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitWidth: 320
    implicitHeight: 64
    padding: 14
    text: option.name

    Accessible.role: Accessible.RadioButton
    Accessible.checked: selected

    background: Rectangle {
        radius: Theme.cardRadius
        color: row.selected || row.down ? Qt.rgba(Theme.gold.r, Theme.gold.g, Theme.gold.b, 0.14) : Theme.guestSurface
        border.width: row.visualFocus ? 2 : row.selected ? 1 : 0
        border.color: Theme.gold
    }
    contentItem: RowLayout {
        spacing: 12

        Icon {
            name: row.selected ? "radiobox-marked" : "radiobox-blank"
            color: row.selected ? Theme.gold : Theme.guestHint
        }
        ColumnLayout {
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: row.option.name
                color: Theme.guestText
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: row.option.detail + " · " + row.option.id
                color: Theme.guestHint
                elide: Text.ElideRight
            }
        }
        Icon {
            visible: row.selected
            name: "check-circle"
            color: Theme.gold
        }
    }
}
