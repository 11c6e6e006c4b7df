import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.ConsoleScreens
import Kiosk.Ui

// One thing that the booth needs, and whether it is ready; a tap opens its page.
T.AbstractButton {
    id: tile

    required property StatusTileModel model

    readonly property color ink: model.ready ? Theme.success : Theme.textSecondary

    implicitHeight: 48
    text: model.name || Texts.get(model.nameKey)
    onClicked: model.open()

    HoverHandler {
        cursorShape: Qt.PointingHandCursor
    }

    background: Rectangle {
        anchors.fill: parent
        anchors.leftMargin: -8
        anchors.rightMargin: -8
        radius: Theme.radius
        color: tile.down ? Theme.brandTint : tile.hovered ? Theme.page : "transparent"
        border.width: tile.visualFocus ? 2 : 0
        border.color: Theme.brandDark
    }
    contentItem: RowLayout {
        spacing: 12

        Icon {
            name: tile.model.icon
            color: tile.ink
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            text: tile.text
            elide: Text.ElideRight
        }
        AppText {
            role: AppText.Secondary
            text: Texts.get(tile.model.statusKey)
            color: tile.ink
        }
    }
}
