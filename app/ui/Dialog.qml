import QtQuick
import QtQuick.Templates as T

// A window over the page, and of its scale. Escape closes it. `dark` is its look on guest pages.
T.Popup {
    id: dialog

    property bool dark: false
    property real widest: 420
    property real zoom: 1 // the page's own

    readonly property size room: parent ? Qt.size(parent.width / scale - 32, parent.height / scale - 32) : Qt.size(0, 0)

    parent: T.Overlay.overlay
    scale: zoom * Theme.pageScale
    x: parent ? Math.round((parent.width - width) / 2) : 0
    y: parent ? Math.round((parent.height - height) / 2) : 0
    width: Math.min(widest, room.width)
    height: Math.min(implicitHeight, room.height)
    implicitHeight: contentItem.implicitHeight + 2 * padding
    padding: 24
    modal: true
    focus: true

    T.Overlay.modal: Rectangle {
        objectName: "veil"
        color: Theme.veil
    }
    background: Rectangle {
        radius: dialog.dark ? 16 : Theme.cardRadius
        color: dialog.dark ? Theme.text : Theme.surface
    }
}
