import QtQuick
import Kiosk.Ui

// Turns and fits a camera's picture as the operator has set it. Its content fills the box and takes `contentFit`.
Item {
    id: fitter

    property int scaleMode: PreviewDisplay.Auto
    property int quarterTurns: 0
    property int fit: Image.PreserveAspectCrop // what Auto means here
    default property alias content: box.data

    readonly property int contentFit: scaleMode === PreviewDisplay.Fill ? Image.PreserveAspectCrop : scaleMode === PreviewDisplay.Complete ? Image.PreserveAspectFit : fit

    clip: true

    Item {
        id: box

        anchors.centerIn: parent
        width: fitter.quarterTurns % 2 ? fitter.height : fitter.width
        height: fitter.quarterTurns % 2 ? fitter.width : fitter.height
        rotation: 90 * fitter.quarterTurns
    }
}
