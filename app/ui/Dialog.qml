import QtQuick
import QtQuick.Templates as T

// A window over the page. `dark` is its look on guest pages.
T.Popup {
    id: dialog

    property bool dark: false

    parent: T.Overlay.overlay
    x: parent ? Math.round((parent.width - width) / 2) : 0
    y: parent ? Math.round((parent.height - height) / 2) : 0
    width: Math.min(420, parent ? parent.width - 32 : 420)
    implicitHeight: contentItem.implicitHeight + 2 * padding
    padding: 24
    modal: true
    focus: true

    T.Overlay.modal: Rectangle {
        color: "#66000000"
    }
    background: Rectangle {
        radius: dialog.dark ? 16 : Theme.cardRadius
        color: dialog.dark ? Theme.text : Theme.surface
    }
}
