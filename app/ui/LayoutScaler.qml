import QtQuick

// Lays the pages out for a lying or a standing screen and fits them into the window, whichever way that stands.
Item {
    id: scaler

    property bool portrait: false
    default property alias content: canvas.data

    readonly property real longSide: Math.max(width, height)
    readonly property real shortSide: Math.min(width, height)

    Item {
        id: canvas

        anchors.centerIn: parent
        clip: true // pages that scroll end at their frame, which may be smaller than the window
        width: scaler.portrait ? scaler.shortSide : scaler.longSide
        height: scaler.portrait ? scaler.longSide : scaler.shortSide
        scale: width > 0 && height > 0 ? Math.min(scaler.width / width, scaler.height / height) : 1
    }
    Binding {
        target: Theme
        property: "pageScale"
        value: canvas.scale
    }
}
