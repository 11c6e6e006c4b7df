import QtQuick
import Kiosk.Ui

// A clock to tap: its hours, from 13 on the inner ring, or its minutes. A tap takes the mark beside it; who pulls the
// hand reaches every minute.
Item {
    id: face

    property bool showsHours: true
    property int value: 0
    property var isSecondTap: place => false // it was meant for what stood there before this face

    signal moved(int value)
    signal chosen // the finger has left

    readonly property real radius: width / 2
    readonly property var marks: showsHours ? Array.from({
        length: 24
    }, (_, hour) => hour) : Array.from({
        length: 12
    }, (_, mark) => 5 * mark)

    function isInner(hour: int): bool {
        return showsHours && (hour === 0 || hour > 12);
    }
    function angleOf(number: int): real {
        return 2 * Math.PI * number / (showsHours ? 12 : 60);
    }
    function ringOf(number: int): real {
        return radius - (isInner(number) ? 62 : 24);
    }
    function numberAt(x: real, y: real, step: int): int {
        const angle = (Math.atan2(x - radius, radius - y) / (2 * Math.PI) + 1) % 1;
        if (!showsHours)
            return Math.round(angle * 60 / step) * step % 60;
        const hour = Math.round(angle * 12) % 12;
        const isNear = Math.hypot(x - radius, y - radius) < radius - 43;
        return isNear ? (hour === 0 ? 0 : hour + 12) : (hour === 0 ? 12 : hour);
    }

    implicitWidth: 264
    implicitHeight: 264

    Rectangle {
        anchors.fill: parent
        radius: width / 2
        color: Theme.track
    }
    Rectangle { // the hand
        x: face.radius - 1
        y: face.radius - height
        width: 2
        height: face.ringOf(face.value)
        transformOrigin: Item.Bottom
        rotation: face.angleOf(face.value) * 180 / Math.PI
        color: Theme.brand
        antialiasing: true
    }
    Rectangle {
        x: face.radius + face.ringOf(face.value) * Math.sin(face.angleOf(face.value)) - width / 2
        y: face.radius - face.ringOf(face.value) * Math.cos(face.angleOf(face.value)) - height / 2
        width: 36
        height: 36
        radius: 18
        color: Theme.brand
    }
    Repeater {
        model: face.marks

        delegate: AppText {
            required property int modelData

            objectName: "clock-" + modelData
            x: face.radius + face.ringOf(modelData) * Math.sin(face.angleOf(modelData)) - width / 2
            y: face.radius - face.ringOf(modelData) * Math.cos(face.angleOf(modelData)) - height / 2
            role: face.isInner(modelData) ? AppText.Secondary : AppText.Label
            color: modelData === face.value ? Theme.brandText : face.isInner(modelData) ? Theme.textSecondary : Theme.text
            text: String(modelData).padStart(2, "0")
        }
    }
    MouseArea {
        property point start
        property bool isPulled: false
        property bool isSecond: false

        anchors.fill: parent
        preventStealing: true
        onPressed: mouse => {
            isSecond = face.isSecondTap(mapToItem(null, mouse.x, mouse.y));
            start = Qt.point(mouse.x, mouse.y);
            isPulled = false;
            if (!isSecond)
                face.moved(face.numberAt(mouse.x, mouse.y, 5));
        }
        onPositionChanged: mouse => {
            isPulled = isPulled || Math.hypot(mouse.x - start.x, mouse.y - start.y) > 12;
            if (isPulled && !isSecond)
                face.moved(face.numberAt(mouse.x, mouse.y, 1));
        }
        onReleased: if (!isSecond)
            face.chosen()
    }
}
