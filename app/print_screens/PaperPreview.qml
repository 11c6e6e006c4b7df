import QtQuick
import Kiosk.Ui
import Kiosk.PrintScreens

// How a photo will lie on its paper. What is put into it is shown in the photo's place, turned as it will print:
//     PaperPreview { sheet: model.sheet; Image { anchors.fill: parent; source: … } }
Item {
    id: preview

    property alias sheet: paper.sheet
    default property alias picture: photo.data

    readonly property rect page: paper.paperRect

    component Side: AppText {
        required property real centreX
        required property real centreY

        role: AppText.Small
        font.pixelSize: 10
        x: Math.max(0, Math.min(centreX - width / 2, (parent?.width ?? 0) - width))
        y: Math.max(0, Math.min(centreY - height / 2, (parent?.height ?? 0) - height))
    }

    implicitWidth: 300
    implicitHeight: 186
    visible: paper.sheet.known

    PaperDrawing {
        id: paper

        anchors.fill: parent
    }
    Item {
        x: preview.page.x
        y: preview.page.y
        width: preview.page.width
        height: preview.page.height
        clip: true

        Item {
            id: photo

            readonly property rect place: paper.photoRect
            readonly property bool turned: paper.sheet.turned

            x: place.x - preview.page.x + (place.width - width) / 2
            y: place.y - preview.page.y + (place.height - height) / 2
            width: turned ? place.height : place.width
            height: turned ? place.width : place.height
            rotation: turned ? 90 : 0
        }
    }
    PaperDrawing {
        anchors.fill: parent
        visible: photo.children.length > 0
        sheet: paper.sheet
        overlay: true
    }
    Side {
        centreX: preview.page.x + preview.page.width / 2
        centreY: preview.page.y - 15
        text: Texts.get("paper_top", {
            value: paper.sheet.top
        })
    }
    Side {
        centreX: preview.page.x + preview.page.width / 2
        centreY: preview.page.y + preview.page.height + 15
        text: Texts.get("paper_bottom", {
            value: paper.sheet.bottom
        })
    }
    Side {
        centreX: preview.page.x - 24
        centreY: preview.page.y + preview.page.height / 2
        text: Texts.get("paper_left", {
            value: paper.sheet.left
        })
    }
    Side {
        centreX: preview.page.x + preview.page.width + 24
        centreY: preview.page.y + preview.page.height / 2
        text: Texts.get("paper_right", {
            value: paper.sheet.right
        })
    }
    Side {
        visible: !paper.sheet.marginsFit
        centreX: preview.page.x + preview.page.width / 2
        centreY: preview.page.y + preview.page.height / 2
        color: Theme.danger
        text: Texts.get("paper_margins_too_large")
    }
}
