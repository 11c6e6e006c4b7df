import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// One way to narrow the gallery.
T.AbstractButton {
    id: chip

    property bool selected: false
    property int outline: 1
    property color accent: Theme.brand

    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: 40
    horizontalPadding: 14

    background: Rectangle {
        radius: height / 2
        color: chip.selected ? chip.accent : chip.down ? Theme.brandTint : Theme.surface
        border.width: chip.visualFocus ? 2 : chip.outline
        border.color: chip.visualFocus ? Theme.brandDark : chip.selected || chip.outline > 1 ? chip.accent : Theme.outline
    }
    contentItem: Item {
        implicitWidth: label.implicitWidth + (sign.visible ? sign.width + row.spacing : 0)

        Row {
            id: row

            anchors.verticalCenter: parent.verticalCenter
            width: parent.width
            spacing: 6

            Icon {
                id: sign

                anchors.verticalCenter: parent.verticalCenter
                visible: chip.icon.name !== ""
                name: chip.icon.name
                size: 16
                color: chip.selected ? Theme.brandText : Theme.textSecondary
            }
            AppText {
                id: label

                anchors.verticalCenter: parent.verticalCenter
                width: Math.min(implicitWidth, row.width - (sign.visible ? sign.width + row.spacing : 0))
                role: AppText.Label
                font.pixelSize: 13
                text: chip.text
                color: chip.selected ? Theme.brandText : Theme.text
                elide: Text.ElideRight
            }
        }
    }
}
