import QtQuick
import QtQuick.Templates as T

// Takes a value only from a finger that moves along it or taps it: one that passes over it scrolls the page. While it is
// held, it shows what the finger says, and then its owner's `value` again.
T.Slider {
    id: control

    readonly property bool held: finger.along || pressed // by a finger or a key

    signal settled // what was moved is let go

    implicitWidth: 200
    implicitHeight: 32
    opacity: enabled ? 1 : 0.5

    background: Rectangle {
        x: control.leftPadding
        y: (control.height - height) / 2
        width: control.availableWidth
        height: 3
        radius: 1.5
        color: Theme.outline

        Rectangle {
            width: control.visualPosition * parent.width
            height: parent.height
            radius: 1.5
            color: Theme.brand
        }
    }
    handle: Rectangle {
        x: control.leftPadding + control.visualPosition * (control.availableWidth - width)
        y: (control.height - height) / 2
        width: 12
        height: 12
        radius: 6
        scale: control.held ? 1.4 : 1
        color: Theme.brand
    }
    onPressedChanged: if (!pressed)
        settled()

    Binding on value {
        when: finger.along
        value: finger.wish
        restoreMode: Binding.RestoreBinding
    }
    MouseArea {
        id: finger

        readonly property var hints: Qt.styleHints

        property bool along
        property bool passes
        property point start
        property real wish

        function move(x): void {
            const before = control.value, reach = control.availableWidth - control.handle.width;
            wish = control.valueAt(Math.max(0, Math.min((x - control.leftPadding - control.handle.width / 2) / reach, 1)));
            along = true;
            if (control.value !== before)
                control.moved();
        }
        function settle(): void {
            along = false;
            control.settled();
        }

        anchors.fill: parent
        preventStealing: along
        onPressed: mouse => {
            start = Qt.point(mouse.x, mouse.y);
            passes = false;
        }
        onPositionChanged: mouse => {
            const far = Math.abs(mouse.x - start.x), across = Math.abs(mouse.y - start.y);
            if (!along && Math.max(far, across) < hints.startDragDistance)
                return; // it may still be a tap
            passes = passes || (!along && across >= far);
            if (!passes)
                move(mouse.x);
        }
        onReleased: mouse => {
            if (passes)
                return;
            move(mouse.x);
            settle();
        }
        onCanceled: if (along) // it was disabled meanwhile: its owner has seen the value move
            settle()
    }
}
