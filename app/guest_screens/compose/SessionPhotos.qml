import QtQuick
import Kiosk.Ui

// The photos in the print, each to be looked at and taken again: a list beside it, or a strip below.
Item {
    id: list

    required property var photos
    required property bool vertical

    signal opened(int photo)

    Column {
        id: heading

        width: parent.width
        height: visible ? implicitHeight + 16 : 0
        visible: list.vertical
        spacing: 4

        AppText {
            role: AppText.Heading
            text: Texts.get("compose_photos", "照片")
        }
        AppText {
            width: parent.width
            font.pixelSize: 16
            color: Theme.textSecondary
            text: Texts.get("compose_photos_retake", "每张照片都可以单独重拍")
            wrapMode: Text.Wrap
        }
    }
    ListView {
        anchors.top: heading.bottom
        anchors.bottom: parent.bottom
        anchors.horizontalCenter: parent.horizontalCenter
        width: list.vertical ? parent.width : Math.min(parent.width, contentWidth)
        orientation: list.vertical ? ListView.Vertical : ListView.Horizontal
        spacing: 14
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        model: list.photos
        delegate: SessionPhoto {
            width: list.vertical ? ListView.view.width : 88
            labelled: list.vertical
            onTapped: list.opened(index)
        }
    }
}
