import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// One of several things to choose, as small as its words.
T.AbstractButton {
    id: chip

    property bool selected: false

    implicitWidth: Math.max(44, implicitContentWidth + 20)
    implicitHeight: 44
    topInset: 6
    bottomInset: 6
    opacity: enabled ? 1 : 0.5

    Accessible.role: Accessible.RadioButton
    Accessible.checked: selected

    contentItem: Item {
        implicitWidth: row.implicitWidth
        implicitHeight: row.implicitHeight

        Row {
            id: row

            anchors.centerIn: parent
            spacing: 6

            Icon {
                anchors.verticalCenter: parent.verticalCenter
                visible: name !== ""
                name: chip.icon.name
                size: 14
                color: words.color
            }
            AppText {
                id: words

                anchors.verticalCenter: parent.verticalCenter
                role: AppText.Small
                font.weight: chip.selected ? Font.Bold : Font.Medium
                text: chip.text
                color: chip.selected ? Theme.brand : Theme.textSecondary
            }
        }
    }
    background: Rectangle {
        radius: height / 2
        color: chip.selected || chip.down ? Theme.brandTint : Theme.surface
        border.width: chip.visualFocus ? 2 : 1
        border.color: chip.selected || chip.visualFocus ? Theme.brand : Theme.outline
    }
}
