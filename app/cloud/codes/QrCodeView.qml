import QtQuick
import Kiosk.Ui

// A code, as large as phones like it, in a white box.
Rectangle {
    id: box

    required property var code // a QImage, one pixel a module
    property int size: 220

    implicitWidth: size + 20
    implicitHeight: implicitWidth
    radius: Theme.cardRadius
    color: "white"
    border.color: Theme.outline

    PictureView {
        anchors.fill: parent
        anchors.margins: 10
        smooth: false
        picture: box.code
    }
}
