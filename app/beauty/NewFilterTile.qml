import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

T.AbstractButton {
    id: tile

    property bool busy: false

    objectName: "newFilter"
    enabled: !busy
    text: Texts.get("beauty_new_filter")

    background: Rectangle {
        radius: 8
        color: tile.down ? Theme.brandTint : Theme.page
        border.width: tile.visualFocus ? 2 : 1
        border.color: tile.visualFocus ? Theme.brandDark : Theme.outline
    }
    contentItem: Item {
        Rectangle {
            anchors.horizontalCenter: parent.horizontalCenter
            y: parent.height / 2 - 28
            width: 32
            height: 32
            radius: 16
            color: Theme.surface
            border.color: Theme.brand

            Icon {
                anchors.centerIn: parent
                visible: !tile.busy
                name: "plus"
                size: 18
                color: Theme.brand
            }
            BusySpinner {
                anchors.centerIn: parent
                visible: tile.busy
                size: 18
            }
        }
        AppText {
            y: parent.height / 2 + 10
            width: parent.width
            role: AppText.Small
            text: tile.text
            horizontalAlignment: Text.AlignHCenter
            elide: Text.ElideRight
        }
    }
}
