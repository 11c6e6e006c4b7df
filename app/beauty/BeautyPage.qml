import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Beauty

// One photo, and everything that can be done for the faces and colours in it.
ColumnLayout {
    id: page

    required property BeautyPageModel model

    readonly property bool wide: width >= 760

    spacing: 24

    PageHeader {
        title: Texts.get("beauty_title")
        subtitle: Texts.get("beauty_subtitle")

        AppButton {
            objectName: "uploadPhoto"
            kind: AppButton.Outlined
            icon.name: "upload"
            text: Texts.get("beauty_upload")
            onClicked: photos.ask()
        }
    }
    Item {
        id: body

        readonly property real panelWidth: Math.max(350, Math.min(450, width * 0.36))

        Layout.fillWidth: true
        Layout.fillHeight: true
        Layout.bottomMargin: 16

        PreviewCard {
            width: page.wide ? body.width - body.panelWidth - 20 : body.width
            height: page.wide ? body.height : (body.height - 16) * 0.4
            model: page.model
        }
        ParameterPanel {
            x: body.width - width
            y: body.height - height
            width: page.wide ? body.panelWidth : body.width
            height: page.wide ? body.height : (body.height - 16) * 0.6
            model: page.model
        }
    }

    FileChooser {
        id: photos

        title: Texts.get("beauty_upload")
        startFolder: page.model.photoFolder
        endings: ["jpg", "jpeg", "png", "heic", "heif", "avif", "webp", "tif", "tiff"]
        onChosen: paths => page.model.choosePhoto(paths[0])
    }
}
