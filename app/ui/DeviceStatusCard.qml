import QtQuick
import QtQuick.Layouts

// A camera or printer with its state. `details` is a list of {icon, label, value}.
Rectangle {
    id: card

    enum Status { Online, Busy, Idle, Offline, Error }

    property string title
    property string prefix
    property string kind
    property int status: DeviceStatusCard.Idle
    property string icon: "camera"
    property var details: []
    property bool selected: false

    readonly property string statusText: [Texts.get("device_ready"), Texts.get("device_busy"), Texts.get("device_found"), Texts.get("device_offline"), Texts.get("device_error")][status]
    readonly property color statusColour: status === DeviceStatusCard.Error ? Theme.danger : status === DeviceStatusCard.Offline ? Theme.textSecondary : Theme.success

    signal tapped

    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitWidth: 320
    implicitHeight: column.implicitHeight + 32
    radius: Theme.cardRadius
    color: Theme.surface
    border.width: selected ? 2 : 1
    border.color: selected ? Theme.brand : Theme.outline

    TapHandler {
        onTapped: card.tapped()
    }
    ColumnLayout {
        id: column

        anchors.fill: parent
        anchors.margins: 16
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
                    name: card.icon
                    color: card.selected ? Theme.brand : Theme.textSecondary
                }
            }
            ColumnLayout {
                spacing: 2

                AppText {
                    Layout.fillWidth: true
                    role: AppText.Strong
                    text: card.title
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
        Repeater {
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
