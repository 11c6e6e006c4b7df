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

            x: view.x + view.pictureRect.x - index * 1.5
            y: view.y + view.pictureRect.y + 8 - index * 1.5
            width: view.pictureRect.width + index * 3
            height: view.pictureRect.height + index * 3
            radius: 2 + index * 1.5
            color: Theme.text
            opacity: 0.007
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
