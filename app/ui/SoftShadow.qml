import QtQuick

// The shadow of a sheet of paper that lies at `sheet`.
Repeater {
    id: shadow

    required property rect sheet
    property real strength: 20 / 255

    model: 16

    Rectangle {
        required property int index

        x: shadow.sheet.x - index * 1.5
        y: shadow.sheet.y + 8 - index * 1.5
        width: shadow.sheet.width + index * 3
        height: shadow.sheet.height + index * 3
        radius: 2 + index * 1.5
        color: Theme.text
        opacity: shadow.strength / shadow.model
    }
}
