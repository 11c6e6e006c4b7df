import QtQuick
import QtQuick.Templates as T
import Kiosk.AiStyles
import Kiosk.Ui

// One style, to be known by its picture.
T.AbstractButton {
    id: tile

    required property string modelData
    required property bool selected

    objectName: "style-" + modelData
    text: Texts.get("ai_style_" + modelData)

    Accessible.role: Accessible.RadioButton
    Accessible.name: text
    Accessible.checked: selected

    background: Rectangle {
        radius: Theme.radius
        color: tile.down ? Theme.brandTint : Theme.surface
        border.width: tile.selected || tile.visualFocus ? 3 : 1
        border.color: tile.selected ? Theme.brand : tile.visualFocus ? Theme.brandDark : Theme.outline
    }
    contentItem: Item {
        Rectangle {
            id: frame

            x: 4
            y: 4
            width: parent.width - 8
            height: parent.height - 34
            color: Theme.brandTint

            Icon {
                anchors.centerIn: parent
                visible: picture.status !== Image.Ready && picture.status !== Image.Loading
                name: picture.status === Image.Null ? "auto-fix" : "image-broken-variant"
                size: 36
                color: Theme.brand
            }
            Image {
                id: picture

                anchors.fill: parent
                asynchronous: true
                fillMode: Image.PreserveAspectCrop
                sourceSize.width: 2 * width // guests' pages are enlarged
                source: tile.modelData === "follow" ? "" : AiStyles.sample(tile.modelData)
            }
        }
        Row {
            anchors.top: frame.bottom
            anchors.bottom: parent.bottom
            anchors.horizontalCenter: parent.horizontalCenter
            spacing: 4

            Icon {
                id: mark

                anchors.verticalCenter: parent.verticalCenter
                visible: tile.selected
                name: "check"
                size: 16
                color: Theme.brand
            }
            AppText {
                anchors.verticalCenter: parent.verticalCenter
                width: Math.min(implicitWidth, frame.width - (mark.visible ? 20 : 0))
                text: tile.text
                color: tile.selected ? Theme.brand : Theme.text
                elide: Text.ElideRight
            }
        }
    }
}
