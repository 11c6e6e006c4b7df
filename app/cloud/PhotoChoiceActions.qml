import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// Adds pictures to an album, or takes away those that are chosen.
RowLayout {
    id: row

    required property string addLabel
    required property string question
    required property string consequence
    required property int chosen
    required property bool busy

    signal addAsked(var files)
    signal removeAsked

    spacing: 10

    AppButton {
        objectName: "addPhotos"
        busy: row.busy
        icon.name: "plus"
        text: row.addLabel
        onClicked: (files.make() as FileChooser).ask()
    }
    AppButton {
        objectName: "removePhotos"
        implicitHeight: 42
        kind: AppButton.Plain
        danger: true
        enabled: !row.busy && row.chosen > 0
        icon.name: "delete"
        text: row.chosen === 0 ? Texts.get("album_remove") : Texts.get("album_remove_count", {
            count: row.chosen
        })
        onClicked: (asking.make() as ConfirmDialog).open()
    }
    DialogOnDemand {
        id: files

        sourceComponent: FileChooser {
            title: row.addLabel
            wanted: FileChooserModel.Files
            endings: ["jpg", "jpeg", "png", "webp", "gif"]
            onChosen: paths => row.addAsked(paths)
        }
    }
    DialogOnDemand {
        id: asking

        sourceComponent: ConfirmDialog {
            danger: true
            title: row.question
            message: row.consequence
            confirmLabel: Texts.get("album_remove_confirm")
            onConfirmed: row.removeAsked()
        }
    }
}
