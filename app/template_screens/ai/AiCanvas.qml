import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// The canvas with its tools above, and what has become of the job below.
ColumnLayout {
    id: place

    required property AiTemplateModel model
    readonly property AiRegions regions: model.regions

    spacing: 8

    WrappingRow {
        spacing: 8

        TopBarButton {
            objectName: "aiDraw"
            enabled: !place.model.locked && !place.regions.full
            selected: place.regions.drawing
            icon.name: "shape-rectangle-plus"
            text: place.regions.drawing ? Texts.get("ai_tpl_draw_end") : Texts.get("ai_tpl_draw")
            onClicked: place.regions.drawing = !place.regions.drawing
        }
        TopBarButton {
            objectName: "aiDetect"
            enabled: !place.model.locked
            icon.name: "magnify"
            text: Texts.get("ai_tpl_detect")
            onClicked: place.model.detectPhotos()
        }
        TopBarButton {
            objectName: "aiRemove"
            enabled: !place.model.locked && place.regions.photoSelected
            icon.name: "delete"
            text: Texts.get("ai_tpl_remove")
            onClicked: place.regions.removeSelected()
        }
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: place.regions.drawing ? Texts.get("ai_tpl_drawing") : Texts.get("ai_tpl_moving", {
            count: place.regions.photoCount
        })
        wrapMode: Text.Wrap
    }
    MarkingCanvas {
        objectName: "aiCanvas"
        Layout.fillWidth: true
        Layout.fillHeight: true
        aspect: place.model.paperPixels.width / place.model.paperPixels.height
        picture: place.model.picture
        regions: place.regions.all
        texts: place.regions.texts
        label: "ai_tpl_photo"
        selected: place.regions.selected
        drawing: place.regions.drawing
        editable: !place.model.locked
        veilsTexts: !place.model.showsResult
        onDrawn: (from, to) => place.regions.draw(from, to)
        onGrabbed: region => place.regions.grab(region)
        onDragged: (dx, dy, resizes) => place.regions.drag(dx, dy, resizes)

        BusySpinner {
            anchors.centerIn: parent
            visible: place.model.working
            size: 40
        }
    }
    AppText {
        objectName: "aiStatus"
        Layout.fillWidth: true
        role: AppText.Label
        text: Texts.get(place.model.status)
        color: place.model.status === "ai_tpl_painted" ? Theme.success : Theme.warning
        wrapMode: Text.Wrap
    }
    AppText {
        objectName: "aiProblem"
        Layout.fillWidth: true
        visible: text !== ""
        role: AppText.Secondary
        text: place.model.problem
        color: Theme.danger
        wrapMode: Text.Wrap
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: Texts.get("ai_tpl_size", {
            width: place.model.paperPixels.width,
            height: place.model.paperPixels.height
        }) + (place.model.paintedSize.width > 0 ? "  |  " + Texts.get("ai_tpl_painted_size", {
            width: place.model.paintedSize.width,
            height: place.model.paintedSize.height
        }) : "")
        elide: Text.ElideRight
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: Texts.get("ai_tpl_differs")
        wrapMode: Text.Wrap
    }
}
