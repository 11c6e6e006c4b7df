import QtQuick
import QtQuick.Templates as T

// A small round-cornered button with an icon only; `text` is what it says when the pointer rests on it.
// A highlighted one has opened something below it.
T.Button {
    id: control

    property color color: Theme.textSecondary
    property bool once: false // two quick taps are one: where something is ordered, copied or deleted

    property int inset: 4 // a finger needs more than it sees

    implicitWidth: 44
    implicitHeight: 44
    topInset: inset
    bottomInset: inset
    leftInset: inset
    rightInset: inset
    opacity: enabled ? 1 : 0.45

    contentItem: Icon {
        name: control.icon.name
        size: 18
        color: control.color
    }
    background: Rectangle {
        radius: Theme.radius
        color: control.down || control.highlighted ? Theme.brandTint : control.hovered ? Theme.track : "transparent"
        border.width: control.visualFocus ? 2 : 0
        border.color: Theme.brandDark
    }

    Hint {
        visible: control.hovered && !control.highlighted && control.text !== ""
        text: control.text
    }
}
