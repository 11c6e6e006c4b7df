import QtQuick
import QtQuick.Templates as T

// A small fact beside a page's title; with `tappable` it is a button too.
T.AbstractButton {
    id: chip

    property color iconColour: Theme.brand
    property color fill: Theme.track
    property color outline: fill
    property bool tappable: false

    implicitWidth: implicitContentWidth + 20
    implicitHeight: 42 // as the buttons beside it, though it looks lower
    topInset: (height - 30) / 2
    bottomInset: topInset
    horizontalPadding: 10
    enabled: tappable

    HoverHandler {
        cursorShape: Qt.PointingHandCursor
    }

    contentItem: Item {
        implicitWidth: row.implicitWidth

        Row {
            id: row

            anchors.verticalCenter: parent.verticalCenter
            spacing: 6

            Icon {
                anchors.verticalCenter: parent.verticalCenter
                visible: name !== ""
                name: chip.icon.name
                size: 14
                color: chip.iconColour
            }
            Text {
                anchors.verticalCenter: parent.verticalCenter
                text: chip.text
                textFormat: Text.PlainText
                font.pixelSize: 12
                font.weight: Font.DemiBold
                color: Theme.text
            }
        }
    }
    background: Rectangle {
        radius: Theme.radius
        color: chip.down ? Theme.brandTint : chip.fill
        border.width: chip.visualFocus ? 2 : 1
        border.color: chip.visualFocus ? Theme.brandDark : chip.outline
    }
}
