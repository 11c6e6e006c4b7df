import QtQuick
import Kiosk.Ui

// A picture with boxes on it, which fingers draw, move and resize. It only tells of that: the boxes are the page's own,
// as fractions of the picture.
Item {
    id: canvas

    required property real aspect
    property var picture // a QImage
    property var regions: []
    property var texts: [] // what the last ones are for; all others are for photos
    property string label: "slot_label" // the key of a photo box's text; may name its {number}
    property int selected: -1
    property bool drawing: false
    property bool editable: true
    property bool veilsTexts: false // those of the picture, below the boxes for new ones
    property bool checkered: false // what is transparent

    signal drawn(point from, point to)
    signal grabbed(int region)
    signal dragged(real dx, real dy, bool resizes) // since it was grabbed

    Rectangle {
        id: sheet

        anchors.centerIn: parent
        width: Math.min(canvas.width, canvas.height * canvas.aspect)
        height: width / canvas.aspect
        color: canvas.checkered ? "#E3E1DB" : "white"

        Grid {
            anchors.fill: parent
            clip: true
            columns: Math.ceil(sheet.width / 12)
            visible: canvas.checkered

            Repeater {
                model: canvas.checkered ? Math.ceil(sheet.width / 12) * Math.ceil(sheet.height / 12) : 0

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
            picture: canvas.picture
        }
        MouseArea {
            id: pen

            property point from
            property point to

            anchors.fill: parent
            enabled: canvas.editable && canvas.drawing
            preventStealing: true
            onPressed: mouse => from = to = Qt.point(mouse.x / width, mouse.y / height)
            onPositionChanged: mouse => to = Qt.point(mouse.x / width, mouse.y / height)
            onReleased: canvas.drawn(from, to)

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
            model: canvas.drawing || canvas.checkered ? 0 : canvas.regions.length

            delegate: Rectangle {
                id: box

                required property int index
                readonly property rect region: canvas.regions[index] ?? Qt.rect(0, 0, 0, 0)
                readonly property bool selected: index === canvas.selected
                readonly property int text: index - (canvas.regions.length - canvas.texts.length)

                x: region.x * sheet.width
                y: region.y * sheet.height
                z: (text < 0 ? 0 : 2) + (selected ? 1 : 0) // texts lie on photos
                width: region.width * sheet.width
                height: region.height * sheet.height
                color: text < 0 ? "#1AC85432" : canvas.veilsTexts ? "#8CFFFFFF" : "transparent"
                border.width: selected ? 2.5 : 1.2
                border.color: text < 0 ? Theme.brand : Theme.warning

                component Grip: MouseArea {
                    id: grip

                    property bool resizes: false
                    property point start

                    preventStealing: canvas.editable
                    onPressed: mouse => {
                        start = mapToItem(sheet, mouse.x, mouse.y);
                        canvas.grabbed(box.index);
                    }
                    onPositionChanged: mouse => {
                        const now = mapToItem(sheet, mouse.x, mouse.y);
                        if (canvas.editable)
                            canvas.dragged((now.x - start.x) / sheet.width, (now.y - start.y) / sheet.height, resizes);
                    }
                }

                AppText {
                    id: label

                    anchors.fill: parent
                    anchors.margins: 3
                    role: AppText.Label
                    text: box.text < 0 ? Texts.get(canvas.label, {
                        number: box.index + 1
                    }) : canvas.texts[box.text]
                    font.pixelSize: box.text < 0 ? 14 : 20
                    fontSizeMode: Text.Fit
                    minimumPixelSize: 6
                    color: box.text < 0 ? Theme.brand : Theme.text
                    horizontalAlignment: Text.AlignHCenter
                    verticalAlignment: Text.AlignVCenter
                    elide: Text.ElideRight

                    Repeater { // a white outline, whatever lies below; not a `style`: see ShadowText
                        model: [Qt.point(-1, 0), Qt.point(1, 0), Qt.point(0, -1), Qt.point(0, 1)]

                        AppText {
                            required property point modelData

                            z: -1
                            x: modelData.x
                            y: modelData.y
                            width: label.width
                            height: label.height
                            text: label.text
                            font: label.font
                            fontSizeMode: label.fontSizeMode
                            minimumPixelSize: label.minimumPixelSize
                            color: "white"
                            horizontalAlignment: label.horizontalAlignment
                            verticalAlignment: label.verticalAlignment
                            elide: label.elide
                        }
                    }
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
