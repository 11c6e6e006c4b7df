import QtQuick
import Kiosk.Ui

// The photos in the print, each to be looked at and taken again: a list beside it, or a strip below.
Item {
    id: list

    required property var photos
    required property bool vertical

    signal opened(int photo)

    AppText {
        id: heading

        visible: list.vertical
        role: AppText.Heading
        text: Texts.get("compose_photos")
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
            onTapped: list.opened(index)
        }
    }
}
