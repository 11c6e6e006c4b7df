import QtQuick
import Kiosk.Ui

// A print's small picture, whole, on the ground where it will appear.
Rectangle {
    id: tile

    property alias source: picture.source

    radius: Theme.radius
    color: Theme.track

    Icon {
        anchors.centerIn: parent
        visible: picture.status !== Image.Ready
        name: "image"
        size: 44
        color: Theme.textMuted
    }
    Image {
        id: picture

        anchors.fill: parent
        anchors.margins: 4
        asynchronous: true
        fillMode: Image.PreserveAspectFit
        sourceSize.width: 300
        sourceSize.height: 300
    }
}
