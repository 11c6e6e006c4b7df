import QtQuick
import Kiosk.Ui

// A code, as large as phones like it, in a white box.
Rectangle {
    id: box

    required property var code // a QImage, one pixel a module
    property int size: 220

    implicitWidth: size + 28 // with the quiet border of the code itself
    implicitHeight: implicitWidth
    radius: Theme.cardRadius
    color: "white"
    border.color: Theme.outline

    PictureView {
        anchors.fill: parent
        anchors.margins: 4
        smooth: false
        picture: box.code
    }
}
