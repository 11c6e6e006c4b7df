import QtQuick
import Kiosk.TemplateScreens
import Kiosk.Ui

// The sheet of paper in the middle, with the helper lines and the frame of the selected element.
Rectangle {
    id: stage

    required property TemplateEditorModel model
    readonly property var editor: model // whose preview has a type of another module
    property bool grid
    property bool guides
    property alias snaps: canvas.snaps

    color: Theme.page

    SoftShadow {
        sheet: Qt.rect(sheet.x, sheet.y, sheet.width, sheet.height)
    }
    Rectangle {
        id: sheet

        readonly property real room: Math.max(stage.width - 64, 1)
        readonly property real tall: Math.max(stage.height - 64, 1)
        readonly property string background: stage.model.design.primaryColor ?? ""

        objectName: "canvasSheet"
        anchors.centerIn: parent
        width: Math.round(Math.min(room, tall * stage.model.aspect))
        height: Math.round(width / stage.model.aspect)
        color: /^#[0-9A-Fa-f]{6}$/.test(background) ? background : "#FFFDF3"

        Repeater {
            model: stage.grid ? [1 / 3, 2 / 3] : []

            delegate: DashedCross {
                required property real modelData

                at: modelData
                colour: "#2E6C5CE7"
                dash: 4
            }
        }
        Loader {
            anchors.fill: parent
            active: stage.guides
            sourceComponent: DashedCross {
                at: 0.5
                colour: "#80FF6B35"
                dash: 6
            }
        }
        DesignCanvas {
            id: canvas

            objectName: "canvas"
            anchors.fill: parent
            document: stage.model.document
            preview: stage.editor.preview
            onLockedTapped: stage.model.tellLocked()
        }
        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            anchors.bottom: parent.bottom
            anchors.bottomMargin: 8
            font.pixelSize: 10
            font.weight: Font.DemiBold
            color: "#59000000"
            text: "晴岚映像 Snap Kiosk"
        }
        Item { // these two tell scripts where the sheet begins and ends
            objectName: "canvasBegin"
        }
        Item {
            objectName: "canvasEnd"
            anchors.right: parent.right
            anchors.bottom: parent.bottom
        }
        SelectionFrame {
            objectName: "selectionFrame"
            visible: canvas.frame.width > 0
            x: canvas.frame.x
            y: canvas.frame.y
            width: canvas.frame.width
            height: canvas.frame.height
            rounding: canvas.frameRadius
        }
    }
}
