import QtQuick

// Turns and fits a camera's picture as the operator has set it. Its content fills the box and takes `contentFit`.
Item {
    id: fitter

    property string scaleMode: "auto" // auto, fill, complete
    property string rotationMode: "source" // source, clockwise, upsideDown, counterClockwise
    property int fit: Image.PreserveAspectCrop // what "auto" means here
    default property alias content: box.data

    readonly property int contentFit: scaleMode === "fill" ? Image.PreserveAspectCrop : scaleMode === "complete" ? Image.PreserveAspectFit : fit
    readonly property int quarterTurns: ({
            clockwise: 1,
            upsideDown: 2,
            counterClockwise: 3
        })[rotationMode] ?? 0

    clip: true

    Item {
        id: box

        anchors.centerIn: parent
        width: fitter.quarterTurns % 2 ? fitter.height : fitter.width
        height: fitter.quarterTurns % 2 ? fitter.width : fitter.height
        rotation: 90 * fitter.quarterTurns
    }
}
