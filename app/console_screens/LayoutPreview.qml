import QtQuick
import Kiosk.Ui

// A guest page in small, as it looks on a lying or a standing screen.
Item {
    id: preview

    required property bool portrait
    required property url sample

    readonly property real ratio: portrait ? 9 / 16 : 16 / 9
    readonly property real unit: Math.max(0.05, Math.min(box.width / (portrait ? 360 : 640), 2))

    component Words: Text {
        textFormat: Text.PlainText
        wrapMode: Text.Wrap
        color: Theme.text
    }

    Rectangle {
        id: box

        readonly property real gap: 10 * preview.unit

        anchors.centerIn: parent
        width: Math.min(preview.width, preview.height * preview.ratio)
        height: width / preview.ratio
        radius: 12
        color: Theme.brandTint

        Words {
            id: slogan

            x: box.gap
            y: box.gap
            width: parent.width - 2 * box.gap
            visible: preview.portrait
            text: Texts.get("layout_slogan")
            font.pixelSize: Math.max(1, 14 * preview.unit)
        }
        Image {
            x: box.gap
            y: preview.portrait ? slogan.y + slogan.height + box.gap : box.gap
            width: preview.portrait ? parent.width - 2 * box.gap : facts.x - 2 * box.gap
            height: (preview.portrait ? facts.y : parent.height) - box.gap - y
            asynchronous: true
            fillMode: Image.PreserveAspectFit
            source: preview.sample
            sourceSize.height: 640
        }
        Rectangle {
            id: facts

            x: preview.portrait ? box.gap : parent.width - width - box.gap
            y: preview.portrait ? parent.height - height - box.gap : box.gap
            width: preview.portrait ? parent.width - 2 * box.gap : 0.25 * parent.width
            height: preview.portrait ? words.height + 24 * preview.unit : parent.height - 2 * box.gap
            radius: 6 * preview.unit
            color: Theme.surface

            Column {
                id: words

                x: 12 * preview.unit
                y: x
                width: parent.width - 2 * x

                Words {
                    width: parent.width
                    text: Texts.get("brand_name")
                    font.pixelSize: Math.max(1, 16 * preview.unit)
                    font.bold: true
                }
                Item {
                    width: 1
                    height: 10 * preview.unit
                }
                Words {
                    width: parent.width
                    text: Texts.get("layout_preview_status")
                    font.pixelSize: Math.max(1, 12 * preview.unit)
                }
                Item {
                    width: 1
                    height: 14 * preview.unit
                }
                Icon {
                    name: "camera"
                    size: Math.max(1, 36 * preview.unit)
                    color: Theme.brand
                }
            }
        }
    }
}
