import QtQuick
import QtQuick.Shapes

// Two dashed lines across the canvas, at the same share of its width and height.
Shape {
    id: cross

    required property real at
    required property color colour
    required property int dash

    anchors.fill: parent

    ShapePath {
        strokeColor: cross.colour
        strokeWidth: 1
        strokeStyle: ShapePath.DashLine
        dashPattern: [cross.dash, 4]
        fillColor: "transparent"
        startX: Math.round(cross.at * cross.width) + 0.5
        startY: 0

        PathLine {
            relativeX: 0
            relativeY: cross.height
        }
        PathMove {
            x: 0
            y: Math.round(cross.at * cross.height) + 0.5
        }
        PathLine {
            relativeX: cross.width
            relativeY: 0
        }
    }
}
