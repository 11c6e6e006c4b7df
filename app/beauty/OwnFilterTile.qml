import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// A filter of the operator's own: what it makes of some strong colours.
T.AbstractButton {
    id: tile

    required property var filter // a FilterTile
    property bool selected: false

    signal removeAsked

    objectName: "filter-" + filter.id
    text: filter.name

    Accessible.role: Accessible.RadioButton
    Accessible.checked: selected

    background: Rectangle {
        radius: 8
        color: Theme.surface
        border.width: tile.selected || tile.visualFocus ? 2 : 1
        border.color: tile.visualFocus ? Theme.brandDark : tile.selected ? Theme.brand : Theme.outline
    }
    contentItem: Item {
        ColorMatrixBox {
            x: 6
            y: 6
            width: parent.width - 12
            height: parent.height - 34
            colors: tile.filter.colors

            clip: true

            Rectangle {
                anchors.centerIn: parent
                width: parent.width + parent.height
                height: width
                rotation: 45 // from top left to bottom right
                gradient: Gradient {
                    orientation: Gradient.Horizontal

                    GradientStop {
                        position: 0.15
                        color: "#FBAB7E"
                    }
                    GradientStop {
                        position: 0.4
                        color: "#F7CE68"
                    }
                    GradientStop {
                        position: 0.6
                        color: "#6DD5FA"
                    }
                    GradientStop {
                        position: 0.85
                        color: "#2980B9"
                    }
                }
            }
        }
        Icon {
            x: 10
            y: 10
            visible: tile.selected
            name: "check-circle"
            color: Theme.brand
        }
        AppText {
            y: parent.height - 24
            x: 4
            width: parent.width - 8
            role: AppText.Small
            text: tile.text
            font.weight: tile.selected ? Font.DemiBold : Font.Normal
            color: tile.selected ? Theme.brand : Theme.text
            horizontalAlignment: Text.AlignHCenter
            elide: Text.ElideRight
        }
    }

    IconButton {
        objectName: "remove-" + tile.filter.id
        z: 1 // above the colours
        anchors.right: parent.right
        inset: 10
        icon.name: "close"
        color: "white"
        text: Texts.get("beauty_delete")
        onClicked: tile.removeAsked()

        background: Rectangle {
            radius: 12
            color: "#99252622"
        }
    }
}
