import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// A printer with what it is and how it is.
RowLayout {
    id: tile

    required property var printer // PrinterRow
    property bool brief: false // its name and state, nothing else

    readonly property var tints: [Theme.brand, Theme.success, Theme.textSecondary, Theme.brandDark]

    spacing: 10

    Icon {
        name: tile.printer.icon
        size: 20
        color: tile.printer.isVirtual ? Theme.textMuted : Theme.brandDark
    }
    ColumnLayout {
        Layout.fillWidth: true
        spacing: 4

        RowLayout {
            spacing: 8

            AppText {
                Layout.fillWidth: true
                Layout.maximumWidth: implicitWidth + 1
                role: AppText.Label
                color: tile.printer.isVirtual ? Theme.textSecondary : Theme.text
                text: tile.printer.name
                elide: Text.ElideRight
            }
            TagBadge {
                visible: tile.printer.isVirtual && !tile.brief
                colour: Theme.textSecondary
                text: Texts.get("printer_only_files")
            }
            Item {
                Layout.fillWidth: true
            }
        }
        AppText {
            Layout.fillWidth: true
            visible: tile.printer.hold !== ""
            role: AppText.Small
            color: Theme.danger
            text: tile.printer.hold
            wrapMode: Text.Wrap
        }
        Row {
            visible: !tile.brief && tile.printer.hold === ""
            spacing: 4

            Repeater {
                model: tile.printer.tags
                delegate: TagBadge {
                    required property string modelData
                    required property int index

                    colour: tile.tints[index % tile.tints.length]
                    text: modelData
                }
            }
        }
    }
    StatusPill {
        text: tile.printer.status
        colour: [Theme.textMuted, Theme.success, Theme.brand, Theme.danger][tile.printer.condition]
    }
}
