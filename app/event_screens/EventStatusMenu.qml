import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// Shows an event's status and offers the others.
Rectangle {
    id: menu

    required property string status

    readonly property bool isOpen: status === "upcoming" || status === "ongoing"
    readonly property color ink: isOpen ? Theme.success : Theme.textMuted

    signal chosen(string key)

    implicitWidth: row.implicitWidth + 24
    implicitHeight: 34
    radius: 17
    color: isOpen ? Theme.successTint : Theme.brandTint
    opacity: enabled ? 1 : 0.5

    Row {
        id: row

        anchors.centerIn: parent
        spacing: 6

        Rectangle {
            anchors.verticalCenter: parent.verticalCenter
            width: 6
            height: 6
            radius: 3
            color: menu.ink
        }
        AppText {
            role: AppText.Secondary
            font.bold: true
            text: Texts.get("event_status_" + menu.status)
            color: menu.ink
        }
        Icon {
            anchors.verticalCenter: parent.verticalCenter
            name: "chevron-down"
            size: 16
            color: menu.ink
        }
    }
    TapHandler {
        onTapped: choices.open()
    }
    T.Popup {
        id: choices

        y: menu.height + 4
        width: 180
        height: column.implicitHeight + 8
        padding: 4
        margins: 8

        contentItem: Column {
            id: column

            Repeater {
                model: ["ongoing", "upcoming", "completed", "cancelled"]

                delegate: AppButton {
                    required property string modelData

                    objectName: "event-set-status-" + modelData
                    width: 172
                    height: 48
                    kind: AppButton.Plain
                    enabled: modelData !== menu.status
                    text: enabled ? Texts.get("event_set_" + modelData) : Texts.get("event_status_current", {
                        status: Texts.get("event_status_" + modelData)
                    })
                    onClicked: {
                        choices.close();
                        menu.chosen(modelData);
                    }
                }
            }
        }
        background: Rectangle {
            radius: 10
            color: Theme.surface
            border.color: Theme.outline
        }
    }
}
