import QtQuick
import QtQuick.Templates as T

// A card that shows or chooses something with one tap, and opens it with two.
T.AbstractButton {
    id: control

    property bool opens: true // without it, a second tap is like the first
    property bool patient: false // its tap covers the card, so it waits for a second one
    property bool doubled: false

    signal tapped
    signal opened

    onClicked: opens && patient ? second.start() : tapped()
    onDoubleClicked: {
        if (!opens)
            return tapped();
        second.stop();
        doubled = true;
    }

    Timer { // a mouse is still pressed: what opens now would take its release, and the next tap with it
        interval: 0
        running: control.doubled && !control.pressed
        onTriggered: {
            control.doubled = false;
            control.opened();
        }
    }
    Timer {
        id: second

        readonly property var hints: Qt.styleHints

        interval: hints.mouseDoubleClickInterval
        onTriggered: control.tapped()
    }
}
