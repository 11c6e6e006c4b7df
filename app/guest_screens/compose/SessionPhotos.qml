import QtQuick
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
            visible: list.height > 130 * list.photos.length + 90 // the photos come first
            role: AppText.Body
            color: Theme.textSecondary
            wrapMode: Text.Wrap
            text: Texts.get("compose_photos_hint")
        }
    }
    ListView {
        anchors.top: list.vertical ? heading.bottom : parent.top
        anchors.topMargin: list.vertical ? 12 : 0
        anchors.bottom: parent.bottom
        anchors.horizontalCenter: parent.horizontalCenter
        width: list.vertical ? parent.width : Math.min(parent.width, contentWidth)
        orientation: list.vertical ? ListView.Vertical : ListView.Horizontal
        spacing: 10
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        model: list.photos
        delegate: SessionPhoto {
            width: list.vertical ? ListView.view.width : height
            height: list.vertical ? Math.max(58, Math.min(120, ListView.view.height / list.photos.length - 10)) : 88
            labelled: list.vertical
            styled: list.styled.includes(index)
            onTapped: list.opened(index)
            onAiEffect: list.aiEffect(index)
        }
    }
}
