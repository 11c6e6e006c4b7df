import QtQuick
import Kiosk.Ui
import Kiosk.Gallery

// A photo's place in the template: dragged with a finger, zoomed with two or the wheel.
Item {
    id: place

    required property ImportPreviewModel model
    required property var modelData // an ImportSlot
    required property int sheet
    required property bool ready

    property var framing: model.placeOf(sheet, modelData.photo) // scale, x, y
    property bool isMoving: false

    function move(scale: real, x: real, y: real) {
        isMoving = true;
        model.place(sheet, modelData.photo, scale, x, y);
        framing = model.placeOf(sheet, modelData.photo);
    }

    objectName: "slot-" + sheet + "-" + modelData.photo
    x: modelData.rect.x * parent.width
    y: modelData.rect.y * parent.height
    width: modelData.rect.width * parent.width
    height: modelData.rect.height * parent.height
    visible: width >= 6 && height >= 6 && photo.source != ""
    clip: true
    onReadyChanged: if (ready)
        isMoving = false
    Connections {
        target: place.model

        function onChanged() {
            if (!place.isMoving)
                place.framing = place.model.placeOf(place.sheet, place.modelData.photo);
        }
    }

    Image {
        id: photo

        readonly property real cover: implicitHeight > 0 ? Math.max(place.width / implicitWidth, place.height / implicitHeight) * place.framing[0] : 0

        visible: place.isMoving && status === Image.Ready
        x: (place.width - width) / 2 + place.framing[1] * place.width
        y: (place.height - height) / 2 + place.framing[2] * place.height
        width: implicitWidth * cover
        height: implicitHeight * cover
        asynchronous: true
        source: place.model.photoOf(place.sheet, place.modelData.photo)
        sourceSize.width: 900
        sourceSize.height: 900
    }
    Rectangle {
        anchors.fill: parent
        color: "transparent"
        border.width: 2
        border.color: hover.hovered || drag.active ? Theme.brand : "transparent"
    }
    HoverHandler {
        id: hover

        cursorShape: Qt.OpenHandCursor
    }
    DragHandler {
        id: drag

        property var start: [1, 0, 0]

        target: null
        onActiveChanged: if (active) {
            start = place.framing;
            if (start[0] < 1.01)
                start = [1.25, start[1], start[2]]; // what just fills its place can't move
        }
        onTranslationChanged: if (active)
            place.move(start[0], start[1] + translation.x / place.width, start[2] + translation.y / place.height)
    }
    PinchHandler {
        id: pinch

        property real start: 1

        target: null
        onActiveChanged: start = place.framing[0]
        onScaleChanged: if (active)
            place.move(start * scale, place.framing[1], place.framing[2])
    }
    WheelHandler {
        acceptedDevices: PointerDevice.Mouse | PointerDevice.TouchPad
        onWheel: event => place.move(place.framing[0] + (event.angleDelta.y < 0 ? -0.12 : 0.12), place.framing[1], place.framing[2])
    }
}
