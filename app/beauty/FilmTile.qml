import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// One film, on a face.
T.AbstractButton {
    id: tile

    required property var film // a FilterTile
    property bool selected: false

    objectName: "didur-pick-" + film.id
    padding: selected ? 2 : 1
    text: Texts.get("look_" + film.id)

    Accessible.role: Accessible.RadioButton
    Accessible.checked: selected

    background: Rectangle {
        radius: 8
        color: tile.down ? Theme.page : Theme.surface
        border.width: tile.selected || tile.visualFocus ? 2 : 1
        border.color: tile.visualFocus ? Theme.brandDark : tile.selected ? Theme.brand : Theme.outline
    }
    contentItem: Item {
        Rectangle {
            anchors.fill: picture
            color: Theme.track

            Icon {
                anchors.centerIn: parent
                visible: picture.status !== Image.Ready
                name: "image"
                color: Theme.textMuted
            }
        }
        Image {
            id: picture

            x: 3
            y: 3
            width: parent.width - 6
            height: parent.height - 40
            source: tile.film.preview
            sourceSize.width: 220
            fillMode: Image.PreserveAspectCrop
            asynchronous: true
        }
        Icon {
            anchors.right: picture.right
            anchors.top: picture.top
            anchors.margins: 4
            visible: tile.selected
            name: "check-circle"
            color: Theme.brand
        }
        AppText {
            anchors.top: picture.bottom
            anchors.bottom: parent.bottom
            width: parent.width
            role: AppText.Small
            text: tile.text
            color: tile.selected ? Theme.brandDark : Theme.text
            font.weight: tile.selected ? Font.DemiBold : Font.Normal
            horizontalAlignment: Text.AlignHCenter
            verticalAlignment: Text.AlignVCenter
            maximumLineCount: 2
            lineHeight: 1 // two lines just fit
            wrapMode: Text.Wrap
            elide: Text.ElideRight
        }
    }

    Hint {
        visible: tile.hovered
        text: tile.film.hint
    }
}
