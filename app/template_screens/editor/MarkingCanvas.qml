import QtQuick
import Kiosk.TemplateScreens
import Kiosk.Ui

// A picture with boxes on it, which fingers draw, move and resize.
Item {
    id: canvas

    required property SlotEditor model
    readonly property bool editable: !model.busy && !model.showsResult

    Rectangle {
        id: sheet

        readonly property real aspect: canvas.model.width / canvas.model.height

        anchors.centerIn: parent
        width: Math.min(canvas.width, canvas.height * aspect)
        height: width / aspect
        color: "#E3E1DB"

        Grid { // what is transparent shows it
            anchors.fill: parent
            clip: true
            columns: Math.ceil(sheet.width / 12)
            visible: canvas.model.showsResult

            Repeater {
                model: canvas.model.showsResult ? Math.ceil(sheet.width / 12) * Math.ceil(sheet.height / 12) : 0

                delegate: Rectangle {
                    required property int index
                    readonly property int across: Math.ceil(sheet.width / 12)

                    width: 12
                    height: 12
                    color: (index % across + Math.floor(index / across)) % 2 ? "#FBFAF7" : "#E3E1DB"
                }
            }
        }
        PictureView {
            anchors.fill: parent
            picture: canvas.model.picture
        }
        MouseArea {
            id: pen

            property point from
            property point to

            anchors.fill: parent
            enabled: canvas.editable && canvas.model.drawing
            preventStealing: true
            onPressed: mouse => from = to = Qt.point(mouse.x / width, mouse.y / height)
            onPositionChanged: mouse => to = Qt.point(mouse.x / width, mouse.y / height)
            onReleased: canvas.model.draw(from, to)

            Rectangle {
                anchors.fill: parent
                visible: pen.enabled
                color: "transparent"
                border.width: 2
                border.color: Theme.brand
            }
            Rectangle {
                visible: pen.pressed
                x: Math.min(pen.from.x, pen.to.x) * pen.width
                y: Math.min(pen.from.y, pen.to.y) * pen.height
                width: Math.abs(pen.to.x - pen.from.x) * pen.width
                height: Math.abs(pen.to.y - pen.from.y) * pen.height
                color: "#33C85432"
                border.width: 2
                border.color: Theme.brand
            }
        }
        Repeater {
            model: canvas.model.drawing || canvas.model.showsResult ? 0 : canvas.model.regions.length

            delegate: Rectangle {
                id: box

                required property int index
                readonly property rect region: canvas.model.regions[index] ?? Qt.rect(0, 0, 0, 0)
                readonly property bool selected: index === canvas.model.selected

                x: region.x * sheet.width
                y: region.y * sheet.height
                z: selected ? 1 : 0
                width: region.width * sheet.width
                height: region.height * sheet.height
                color: "#1AC85432"
                border.width: selected ? 2.5 : 1.2
                border.color: Theme.brand

                component Grip: MouseArea {
                    id: grip

                    property bool resizes: false
                    property point start

                    enabled: canvas.editable
                    preventStealing: true
                    onPressed: mouse => {
                        start = mapToItem(sheet, mouse.x, mouse.y);
                        canvas.model.grab(box.index);
                    }
                    onPositionChanged: mouse => {
                        const now = mapToItem(sheet, mouse.x, mouse.y);
                        canvas.model.drag((now.x - start.x) / sheet.width, (now.y - start.y) / sheet.height, resizes);
                    }
                }

                AppText {
                    anchors.centerIn: parent
                    width: Math.min(implicitWidth, parent.width - 6)
                    role: AppText.Label
                    text: Texts.get("slot_label", {
                        number: box.index + 1
                    })
                    color: Theme.brand
                    elide: Text.ElideRight
                }
                Grip {
                    objectName: "regionBox-" + box.index
                    anchors.fill: parent
                }
                Rectangle {
                    anchors.horizontalCenter: parent.right
                    anchors.verticalCenter: parent.bottom
                    visible: box.selected && canvas.editable
                    width: 22
                    height: 22
                    radius: 4
                    color: Theme.brand

                    Icon {
                        anchors.centerIn: parent
                        name: "arrow-expand"
                        size: 14
                        color: "white"
                    }
                    Grip {
                        objectName: "regionHandle-" + box.index
                        anchors.fill: parent
                        anchors.margins: -11
                        resizes: true
                    }
                }
            }
        }
    }
}
