import QtQuick

// What lies in it can be looked at closely: fingers or the wheel enlarge it up to eight times.
Item {
    id: pane

    default property alias content: place.data
    property real zoom: 1
    property real least: 1

    // What lies at this place of the pane stays there.
    function zoomTo(wanted: real, x: real, y: real) {
        const before = Math.max(1, zoom);
        zoom = Math.max(least, Math.min(8, wanted));
        const grown = Math.max(1, zoom) / before;
        view.contentX = Math.max(0, Math.min(view.contentWidth - width, (view.contentX + x) * grown - x));
        view.contentY = Math.max(0, Math.min(view.contentHeight - height, (view.contentY + y) * grown - y));
    }

    clip: true

    Flickable {
        id: view

        anchors.fill: parent
        contentWidth: Math.max(width, width * pane.zoom)
        contentHeight: Math.max(height, height * pane.zoom)
        boundsBehavior: Flickable.StopAtBounds
        interactive: pane.zoom > 1

        Item {
            id: place

            anchors.centerIn: parent
            width: view.width * pane.zoom
            height: view.height * pane.zoom
        }
    }
    PinchHandler {
        property real before: 1

        target: null
        onActiveChanged: before = pane.zoom
        onActiveScaleChanged: pane.zoomTo(before * activeScale, centroid.position.x, centroid.position.y)
    }
    WheelHandler {
        onWheel: event => pane.zoomTo(pane.zoom * (event.angleDelta.y > 0 ? 1.2 : 0.85), event.x, event.y)
    }
}
