import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.EventScreens

// The statuses that an event can get. It stays with the event for which it was opened, whatever becomes of the list below.
MenuPopup {
    id: popup

    required property EventListModel list
    property string eventId
    property string name
    property string status
    property bool isActive

    signal chosen(string key)

    function ask(card: EventCard, menu: Item): void {
        eventId = card.eventId;
        name = card.name;
        status = card.status;
        isActive = card.isActive;
        parent = menu;
        open();
    }

    y: parent ? parent.height : 0
    width: 188
    height: column.implicitHeight + 8
    focus: true

    contentItem: Column {
        id: column

        Repeater {
            model: ["ongoing", "upcoming", "completed", "cancelled"]

            delegate: T.AbstractButton {
                id: row

                required property string modelData

                objectName: "event-set-status-" + modelData
                width: 180
                height: 48
                enabled: modelData !== popup.status
                text: enabled ? Texts.get("event_set_" + modelData) : Texts.get("event_status_current", {
                    status: Texts.get("event_status_" + modelData)
                })
                onClicked: {
                    popup.close();
                    popup.chosen(modelData);
                }

                background: Rectangle {
                    radius: Theme.radius
                    color: row.down ? Theme.brandTint : row.hovered ? Theme.page : "transparent"
                    border.width: row.visualFocus ? 2 : 0
                    border.color: Theme.brandDark
                }
                contentItem: Item {
                    Icon {
                        x: 10
                        anchors.verticalCenter: parent.verticalCenter
                        visible: !row.enabled
                        name: "check"
                        size: 18
                        color: Theme.textSecondary
                    }
                    AppText {
                        x: 38
                        anchors.verticalCenter: parent.verticalCenter
                        role: AppText.Label
                        color: row.enabled ? Theme.text : Theme.textSecondary
                        text: row.text
                    }
                }
            }
        }
    }

    Connections {
        target: popup.list

        function onChanged(): void {
            if (popup.opened && !popup.list.isListed(popup.eventId))
                popup.close();
        }
    }
}
