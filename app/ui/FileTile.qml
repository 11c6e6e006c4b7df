import QtQuick
import QtQuick.Templates as T

// A folder or file to choose: its picture, or an icon for what has none.
T.AbstractButton {
    id: tile

    required property int index
    required property string name
    required property string details
    required property bool isFolder
    required property url thumbnail
    required property bool chosen
    readonly property bool once: true // a second tap on a folder doesn't choose what lies in it

    objectName: "file-" + name

    contentItem: Item {
        Rectangle {
            id: frame

            width: parent.width
            height: parent.height - 36
            radius: Theme.radius
            color: tile.isFolder ? Theme.brandTint : Theme.track

            Icon {
                anchors.centerIn: parent
                visible: picture.status !== Image.Ready
                name: tile.isFolder ? "folder" : picture.status === Image.Null ? "file-outline" : "image"
                size: 40
                color: tile.isFolder ? Theme.brand : Theme.textMuted
            }
            Image {
                id: picture

                anchors.fill: parent
                anchors.margins: 4 // the frame's round corners
                asynchronous: true
                fillMode: Image.PreserveAspectCrop
                source: tile.thumbnail
                sourceSize.width: width
                sourceSize.height: height
            }
            Rectangle {
                anchors.fill: parent
                radius: parent.radius
                color: "transparent"
                border.width: tile.chosen ? 3 : tile.visualFocus ? 2 : 0
                border.color: tile.chosen ? Theme.brand : Theme.brandDark
            }
            Rectangle {
                anchors.right: parent.right
                anchors.top: parent.top
                anchors.margins: 8
                visible: tile.chosen
                width: 28
                height: 28
                radius: 14
                color: Theme.brand

                Icon {
                    anchors.centerIn: parent
                    name: "check"
                    color: Theme.brandText
                }
            }
        }
        AppText {
            anchors.top: frame.bottom
            anchors.topMargin: 2
            width: parent.width
            role: AppText.Small
            color: Theme.text
            text: tile.name
            elide: Text.ElideMiddle
        }
        AppText {
            anchors.bottom: parent.bottom
            width: parent.width
            role: AppText.Small
            text: tile.details
            elide: Text.ElideRight
        }
    }
}
