import QtQuick
import Kiosk.Ui

// A picture to look at closely: fingers, the wheel or the buttons enlarge it up to eight times.
Item {
    id: view

    property var picture // QImage
    property string label
    property real zoom: 1

    function zoomBy(factor: real) {
        zoom = Math.max(0.5, Math.min(8, zoom * factor));
    }

    clip: true

    Flickable {
        id: pane

        anchors.fill: parent
        contentWidth: Math.max(width, width * view.zoom)
        contentHeight: Math.max(height, height * view.zoom)
        boundsBehavior: Flickable.StopAtBounds

        PictureView {
            anchors.centerIn: parent
            width: pane.width * view.zoom
            height: pane.height * view.zoom
            picture: view.picture
        }
    }
    PinchHandler {
        property real before: 1

        target: null
        onActiveChanged: before = view.zoom
        onActiveScaleChanged: view.zoom = Math.max(0.5, Math.min(8, before * activeScale))
    }
    WheelHandler {
        onWheel: event => view.zoomBy(event.angleDelta.y > 0 ? 1.2 : 0.85)
    }
    CompareLabel {
        x: 16
        y: 16
        text: view.label
    }
    Rectangle {
        x: parent.width - width - 16
        y: parent.height - height - 16
        width: tools.width + 12
        height: 48
        radius: 24
        color: Theme.guestBar

        Row {
            id: tools

            anchors.centerIn: parent

            IconButton {
                objectName: view.objectName + "Smaller"
                icon.name: "minus"
                color: Theme.guestText
                onClicked: view.zoomBy(0.85)
            }
            AppText {
                objectName: view.objectName + "Zoom"
                anchors.verticalCenter: parent.verticalCenter
                width: 48
                role: AppText.Label
                text: Math.round(view.zoom * 100) + "%"
                color: Theme.guestText
                horizontalAlignment: Text.AlignHCenter
            }
            IconButton {
                objectName: view.objectName + "Larger"
                icon.name: "plus"
                color: Theme.guestText
                onClicked: view.zoomBy(1.2)
            }
            IconButton {
                objectName: view.objectName + "Whole"
                icon.name: "fullscreen-exit"
                color: Theme.guestText
                onClicked: view.zoom = 1
            }
        }
    }
}
