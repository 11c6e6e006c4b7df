import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// One of the session's photos on the strip below the print.
T.AbstractButton {
    id: tile

    required property int index
    required property var modelData
    property bool styled: false

    signal aiEffect

    component Badge: Rectangle {
        width: 24
        height: 24
        color: Theme.guestBar
    }

    objectName: "photo" + index
    implicitWidth: 88
    implicitHeight: 88

    background: Rectangle {
        radius: Theme.radius
        color: tile.down ? Theme.brandTint : Theme.surface
        border.color: Theme.outline
    }
    contentItem: Item {
        PictureView {
            anchors.fill: parent
            anchors.margins: 6
            fills: true
            picture: tile.modelData

            Badge {
                AppText {
                    anchors.centerIn: parent
                    role: AppText.Label
                    color: Theme.guestText
                    text: tile.index + 1
                }
            }
            Badge {
                anchors.right: parent.right
                anchors.bottom: parent.bottom

                Icon {
                    anchors.centerIn: parent
                    name: "camera"
                    size: 16
                    color: Theme.guestText
                }
            }
        }
        T.AbstractButton {
            objectName: "styleOfPhoto" + tile.index
            anchors.bottom: parent.bottom
            width: 44
            height: 44
            text: Texts.get("compose_ai")
            onClicked: tile.aiEffect()

            Accessible.name: text

            background: Rectangle {
                x: 6
                y: parent.height - height - 6
                width: 28
                height: 28
                radius: 14
                color: tile.styled ? Theme.brand : Theme.guestBar

                Icon {
                    anchors.centerIn: parent
                    name: "auto-fix"
                    size: 18
                    color: Theme.guestText
                }
            }
        }
    }
}
