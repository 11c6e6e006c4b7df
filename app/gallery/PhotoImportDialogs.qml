import QtQuick
import Kiosk.Ui
import Kiosk.Gallery

// Brings photos from a card or folder into the gallery: what kind of import, which photos, which template, and then a
// look at the prints. `start()` begins. Reading the photos takes time: what is asked then waits until the page is in
// front.
Item {
    id: flow

    required property ImportModel model

    property bool templateAsked: false

    function start() {
        kinds.open();
    }
    function askTemplate() {
        if (!visible || !templateAsked)
            return;
        templateAsked = false;
        templates.open();
    }

    onVisibleChanged: askTemplate()

    ImportKindDialog {
        id: kinds

        onChosen: kind => {
            photos.kind = kind;
            photos.wanted = kind === ImportModel.Single ? FileChooserModel.File : FileChooserModel.Files;
            photos.ask();
        }
    }
    FileChooser {
        id: photos

        property int kind

        title: Texts.get("import_photos")
        endings: ["jpg", "jpeg", "png", "webp", "heic", "heif", "avif", "gif", "bmp", "tif", "tiff"]
        onChosen: paths => flow.model.choosePhotos(kind, paths)
    }
    TemplateChoiceDialog {
        id: templates

        templates: flow.model.templates
        eventName: flow.model.eventName
        onChosen: id => flow.model.chooseTemplate(id)
    }
    Connections {
        target: flow.model

        function onTemplateWanted() {
            flow.templateAsked = true;
            flow.askTemplate();
        }
    }
    Loader {
        active: flow.model.preview !== null && flow.visible
        sourceComponent: ImportPreviewDialog {
            model: flow.model.preview
            visible: true
            onClosed: flow.model.closePreview()
        }
    }
}
