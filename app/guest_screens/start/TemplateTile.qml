import QtQuick
import Kiosk.Templates
import Kiosk.Ui

// One template as guests choose it: the print, its name, and how many photos it takes.
Rectangle {
    id: tile

    required property templatePreview preview
    required property string name
    required property int photos
    property bool selected: false
    property real zoom: 1

    signal tapped

    readonly property string shots: Texts.get("template_photo_count", {
        count: photos
    })

    radius: 10
    color: selected ? "#59000000" : "transparent"
    border.width: 2
    border.color: selected ? Theme.gold : "transparent"

    Accessible.role: Accessible.Button
    Accessible.name: name + "，" + shots
    Accessible.selected: selected

    TemplateRenderer {
        anchors.fill: parent
        anchors.margins: 12
        anchors.bottomMargin: words.height + 22
        preview: tile.preview
    }
    Column {
        id: words

        anchors.bottom: parent.bottom
        anchors.bottomMargin: 10
        anchors.horizontalCenter: parent.horizontalCenter
        width: parent.width - 24
        spacing: 3

        Row {
            anchors.horizontalCenter: parent.horizontalCenter
            spacing: 8

            ShadowText {
                width: Math.min(implicitWidth, words.width - 40)
                font.pixelSize: 19 * tile.zoom
                font.weight: Font.DemiBold
                elide: Text.ElideRight
                text: tile.name
            }
            Icon {
                anchors.verticalCenter: parent.verticalCenter
                visible: tile.selected
                name: "check-circle"
                size: 20 * tile.zoom
                color: Theme.gold
            }
        }
        ShadowText {
            anchors.horizontalCenter: parent.horizontalCenter
            font.pixelSize: 15 * tile.zoom
            text: tile.shots
        }
    }
    TapHandler {
        onTapped: tile.tapped()
    }
}
