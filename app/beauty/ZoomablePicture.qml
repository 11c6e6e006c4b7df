import QtQuick
import Kiosk.Ui

// A picture to look at closely: fingers, the wheel or the buttons enlarge it up to eight times.
Item {
    id: view

    property var picture // QImage
    property string label

    function zoomBy(factor: real) {
        pane.zoomTo(pane.zoom * factor, width / 2, height / 2);
    }

    ZoomPane {
        id: pane

        anchors.fill: parent
        least: 0.5

        PictureView {
            anchors.fill: parent
            picture: view.picture
        }
    }
    CompareLabel {
        x: 16
        y: 16
        text: view.label
    }
    Rectangle {
        x: parent.width - width - 16
        y: parent.height - height - 16
        width: tools.width + 12
        height: 48
        radius: 24
        color: Theme.guestBar

        Row {
            id: tools

            anchors.centerIn: parent

            IconButton {
                objectName: view.objectName + "Smaller"
                icon.name: "minus"
                color: Theme.guestText
                onClicked: view.zoomBy(0.85)
            }
            AppText {
                objectName: view.objectName + "Zoom"
                anchors.verticalCenter: parent.verticalCenter
                width: 48
                role: AppText.Label
                text: Math.round(pane.zoom * 100) + "%"
                color: Theme.guestText
                horizontalAlignment: Text.AlignHCenter
            }
            IconButton {
                objectName: view.objectName + "Larger"
                icon.name: "plus"
                color: Theme.guestText
                onClicked: view.zoomBy(1.2)
            }
            IconButton {
                objectName: view.objectName + "Whole"
                icon.name: "fullscreen-exit"
                color: Theme.guestText
                onClicked: pane.zoomTo(1, 0, 0)
            }
        }
    }
}
