import QtQuick
import Kiosk.Ui
import Kiosk.Gallery

// One print of an import. A photo follows the finger that moves it in its place, and the print follows the photo.
Item {
    id: view

    required property ImportPreviewModel model
    required property bool adjustable
    required property int index
    required property url print
    required property bool ready

    Item {
        id: canvas

        anchors.centerIn: parent
        width: view.adjustable ? Math.min(view.width, view.height * view.model.shape) : view.width
        height: view.adjustable ? width / view.model.shape : view.height

        Image {
            id: picture

            objectName: "importedPrint-" + view.index
            anchors.fill: parent
            asynchronous: true
            fillMode: Image.PreserveAspectFit
            source: view.print
            sourceSize.width: Math.min(1600, width)
            sourceSize.height: Math.min(1600, height)
        }
        BusySpinner {
            anchors.centerIn: parent
            visible: picture.status !== Image.Ready && view.model.problem === ""
        }
        Repeater {
            model: view.adjustable ? view.model.places : []
            delegate: ImportSlotEditor {
                model: view.model
                sheet: view.index
                ready: view.ready
            }
        }
    }
}
