import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// The photos in the print, each to be looked at, taken again or given a style: a list beside it, or a strip below.
Item {
    id: list

    required property var photos
    required property var styled // those that show an AI style in the print
    required property bool vertical

    signal opened(int photo)
    signal aiEffect(int photo)

    Column {
        id: heading

        visible: list.vertical
        width: parent.width
        spacing: 4

        AppText {
            role: AppText.Heading
            text: Texts.get("compose_photos_effects")
        }
        AppText {
            width: parent.width
            visible: list.height > 130 * list.photos.length + 130 // the photos come first
            role: AppText.Body
            color: Theme.textSecondary
            wrapMode: Text.Wrap
            text: Texts.get("compose_photos_hint")
        }
    }
    ListView {
        id: view

        anchors.top: list.vertical ? heading.bottom : parent.top
        anchors.topMargin: list.vertical ? 12 : 0
        anchors.bottom: list.vertical ? foot.top : parent.bottom
        anchors.bottomMargin: list.vertical ? 12 : 0
        anchors.horizontalCenter: parent.horizontalCenter
        width: list.vertical ? parent.width : Math.min(parent.width, contentWidth)
        orientation: list.vertical ? ListView.Vertical : ListView.Horizontal
        spacing: 10
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        model: list.photos
        delegate: list.vertical ? rows : tiles
        T.ScrollBar.vertical: ScrollHandle {}
    }
    Component {
        id: rows

        SessionPhotoRow {
            id: row

            width: view.width - (view.contentHeight > view.height ? 16 : 0)
            height: Math.max(84, Math.min(120, view.height / list.photos.length - view.spacing))
            styled: list.styled.includes(row.index)
            onClicked: list.opened(row.index)
            onAiEffect: list.aiEffect(row.index)
        }
    }
    Component {
        id: tiles

        SessionPhotoTile {
            id: tile

            styled: list.styled.includes(tile.index)
            onClicked: list.opened(tile.index)
            onAiEffect: list.aiEffect(tile.index)
        }
    }
    AppText {
        id: foot

        anchors.bottom: parent.bottom
        width: parent.width
        visible: list.vertical
        font.pixelSize: 16
        color: Theme.textSecondary
        wrapMode: Text.Wrap
        text: Texts.get("compose_print_hint")
    }
}
