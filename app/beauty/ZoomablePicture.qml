import QtQuick
import Kiosk.Ui

// A picture to look at closely: fingers, the wheel or the buttons enlarge it up to eight times.
Item {
    id: view

    property var picture // QImage
    property string label
    property real zoom: 1

    // What lies at this place of the view stays there.
    function zoomTo(wanted: real, x: real, y: real) {
        const before = Math.max(1, zoom);
        zoom = Math.max(0.5, Math.min(8, wanted));
        const grown = Math.max(1, zoom) / before;
        pane.contentX = Math.max(0, Math.min(pane.contentWidth - width, (pane.contentX + x) * grown - x));
        pane.contentY = Math.max(0, Math.min(pane.contentHeight - height, (pane.contentY + y) * grown - y));
    }

    function zoomBy(factor: real) {
        zoomTo(zoom * factor, width / 2, height / 2);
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
        onActiveScaleChanged: view.zoomTo(before * activeScale, centroid.position.x, centroid.position.y)
    }
    WheelHandler {
        onWheel: event => view.zoomTo(view.zoom * (event.angleDelta.y > 0 ? 1.2 : 0.85), event.x, event.y)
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
                onClicked: view.zoomTo(1, 0, 0)
            }
        }
    }
}
