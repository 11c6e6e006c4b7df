import QtQuick
import Kiosk.Ui

// The print as it will lie in the hand: whole, on a soft shadow.
Item {
    id: print

    required property var picture // a QImage

    signal shown

    Repeater {
        model: 16

        Rectangle {
            required property int index

            x: view.x + view.pictureRect.x - index * 2
            y: view.y + view.pictureRect.y + 8 - index * 2
            width: view.pictureRect.width + index * 4
            height: view.pictureRect.height + index * 4
            radius: 2 + index * 2
            color: Theme.text
            opacity: 0.01
        }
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
