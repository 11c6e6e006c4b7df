import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T

// A camera or printer with its state; `text` is its name, `details` a list of {icon, label, value}.
T.AbstractButton {
    id: card

    enum Status { Online, Busy, Idle, Offline, Error }

    property string prefix
    property string kind
    property int status: DeviceStatusCard.Idle
    property var details: []
    property bool selected: false

    readonly property string statusText: [Texts.get("device_ready"), Texts.get("device_busy"), Texts.get("device_found"), Texts.get("device_offline"), Texts.get("device_error")][status]
    readonly property color statusColour: status === DeviceStatusCard.Error ? Theme.danger : status === DeviceStatusCard.Offline ? Theme.textSecondary : Theme.success

    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitWidth: 320
    implicitHeight: implicitContentHeight + 32
    padding: 16
    icon.name: "camera"

    background: Rectangle {
        radius: Theme.cardRadius
        color: card.down ? Theme.page : Theme.surface
        border.width: card.selected || card.visualFocus ? 2 : 1
        border.color: card.visualFocus ? Theme.brandDark : card.selected ? Theme.brand : Theme.outline
    }
    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            spacing: 12

            Rectangle {
                implicitWidth: 40
                implicitHeight: 40
                radius: Theme.radius
                color: card.selected ? Theme.brandTint : Theme.page

                Icon {
                    anchors.centerIn: parent
                    name: card.icon.name
                    color: card.selected ? Theme.brand : Theme.textSecondary
                }
            }
            ColumnLayout {
                spacing: 2

                AppText {
                    Layout.fillWidth: true
                    role: AppText.Strong
                    text: card.text
                    wrapMode: Text.Wrap
                    maximumLineCount: 2
                    elide: Text.ElideRight
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Small
                    text: card.prefix === "" ? card.kind : card.prefix + " · " + card.kind
                    elide: Text.ElideRight
                }
            }
            StatusPill {
                text: card.statusText
                colour: card.statusColour
            }
        }
        Rectangle {
            Layout.fillWidth: true
            visible: card.details.length > 0
            implicitHeight: 1
            color: Theme.outline
        }
        LayoutRepeater {
            model: card.details

            delegate: DetailRow {
                required property var modelData

                icon: modelData.icon ?? ""
                label: modelData.label
                value: modelData.value
            }
        }
    }
}
