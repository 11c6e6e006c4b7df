import QtQuick
import Kiosk.Ui
import Kiosk.Gallery

// On the workbench: the shortest way for photos from a card or folder.
Column {
    id: card

    required property ImportModel model

    width: parent?.width ?? 0
    spacing: 10

    AppButton {
        objectName: "importPhotos"
        width: parent.width
        implicitHeight: 48
        kind: AppButton.Outlined
        icon.name: "import"
        text: Texts.get("import_photos")
        onClicked: imports.start()
    }
    ImportProgress {
        width: parent.width
        model: card.model
    }
    PhotoImportDialogs {
        id: imports

        model: card.model
    }
}
