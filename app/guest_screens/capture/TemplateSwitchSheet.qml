import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.GuestScreens
import Kiosk.Templates
import Kiosk.Ui

// The event's other templates. Choosing one begins a new set of photos.
Item {
    id: sheet

    required property CaptureTools tools

    property bool open: false
    readonly property bool locked: tools.locked // a phone may begin a photo meanwhile

    // Closing empties the grid, and the tile that was pressed goes with it.
    function choose(id: string) {
        open = false;
        tools.switchTemplate(id);
    }

    visible: open
    onLockedChanged: open = false

    MouseArea {
        anchors.fill: parent
        onClicked: sheet.open = false
    }
    Rectangle {
        anchors.fill: parent
        color: Theme.veil
    }
    Rectangle {
        width: parent.width
        height: 0.75 * parent.height
        anchors.bottom: parent.bottom
        radius: 16
        color: Theme.page

        MouseArea {
            anchors.fill: parent
        }
        RowLayout {
            id: header

            x: 24
            y: 16
            width: parent.width - 40

            AppText {
                Layout.fillWidth: true
                role: AppText.Heading
                text: Texts.get("capture_switch_title")
            }
            IconButton {
                objectName: "closeTemplateSwitch"
                implicitWidth: 56
                implicitHeight: 56
                icon.name: "close"
                onClicked: sheet.open = false
            }
        }
        AppText {
            id: hint

            x: 24
            anchors.top: header.bottom
            text: Texts.get("capture_switch_hint")
        }
        GridView {
            id: grid

            readonly property int columns: Math.max(1, Math.ceil(width / 266))

            anchors.fill: parent
            anchors.topMargin: hint.y + hint.height + 16
            anchors.leftMargin: 24
            anchors.rightMargin: 8
            cellWidth: Math.floor(width / columns)
            cellHeight: 266
            clip: true
            reuseItems: true
            boundsBehavior: Flickable.StopAtBounds
            model: sheet.open ? sheet.tools.templates : []
            T.ScrollBar.vertical: ScrollHandle {}

            delegate: T.AbstractButton {
                id: tile

                required property var modelData // a TemplateChoice

                objectName: "switchTo-" + modelData.id
                width: grid.cellWidth - 16
                height: 250
                text: modelData.name
                onClicked: sheet.choose(modelData.id)

                background: Rectangle {
                    radius: Theme.cardRadius
                    color: tile.down ? Theme.brandTint : Theme.surface
                    border.width: tile.visualFocus ? 2 : 1
                    border.color: tile.visualFocus ? Theme.brandDark : Theme.outline
                }
                contentItem: ColumnLayout {
                    spacing: 0

                    TemplateRenderer {
                        Layout.fillWidth: true
                        Layout.fillHeight: true
                        Layout.margins: 12
                        Layout.bottomMargin: 10
                        preview: tile.modelData.preview
                    }
                    AppText {
                        Layout.fillWidth: true
                        Layout.leftMargin: 12
                        Layout.rightMargin: 12
                        role: AppText.Strong
                        text: tile.modelData.name
                        elide: Text.ElideRight
                    }
                    AppText {
                        Layout.leftMargin: 12
                        Layout.topMargin: 4
                        Layout.bottomMargin: 12
                        role: AppText.Secondary
                        text: Texts.get("capture_switch_shots", {
                            count: tile.modelData.photos
                        })
                    }
                }
            }
        }
    }
}
