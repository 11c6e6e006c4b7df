import QtQuick
import Kiosk.Ui

// The print as it will lie in the hand: whole, on a soft shadow.
Item {
    id: print

    required property var picture // a QImage

    signal shown

    SoftShadow {
        sheet: Qt.rect(view.x + view.pictureRect.x, view.y + view.pictureRect.y, view.pictureRect.width, view.pictureRect.height)
        strength: 0.112
    }
    PictureView {
        id: view

        objectName: "finishedPrint"
        anchors.fill: parent
        anchors.margins: 16
        anchors.topMargin: 4
        picture: print.picture
        onShown: print.shown()
    }
}
