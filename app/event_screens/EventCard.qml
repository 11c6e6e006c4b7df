import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// One event of the list.
Rectangle {
    id: card

    required property string eventId
    required property string name
    required property string subtitle
    required property string day
    required property string place
    required property string status
    required property bool isOpen
    required property string folder
    required property int shots
    required property int prints
    required property bool isActive
    required property bool isBusy

    signal editAsked
    signal startAsked
    signal statusAsked(string key)

    radius: Theme.cardRadius
    color: Theme.surface
    border.width: isActive ? 2 : 1
    border.color: isActive ? Theme.brand : Theme.outline

    component Fact: RowLayout {
        id: fact

        property string icon
        property string text

        spacing: 6

        Icon {
            name: fact.icon
            size: 16
            color: Theme.textMuted
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: fact.text
            elide: Text.ElideMiddle
        }
    }

    ColumnLayout {
        anchors.fill: parent
        anchors.margins: 18
        spacing: 8

        RowLayout {
            EventStatusMenu {
                objectName: "event-status-menu-" + card.eventId
                status: card.status
                isOpen: card.isOpen
                enabled: !card.isBusy
                onChosen: key => card.statusAsked(key)
            }
            Item {
                Layout.fillWidth: true
            }
            TagBadge {
                visible: card.isActive
                text: Texts.get("event_active")
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: card.name
            elide: Text.ElideRight
        }
        AppText {
            Layout.fillWidth: true
            visible: text !== ""
            role: AppText.Small
            text: card.subtitle
            elide: Text.ElideRight
        }
        RowLayout {
            spacing: 14

            Fact {
                Layout.maximumWidth: 110
                icon: "calendar"
                text: card.day
            }
            Fact {
                Layout.fillWidth: true
                visible: card.place !== ""
                icon: "map-marker"
                text: card.place
            }
        }
        Fact {
            Layout.fillWidth: true
            icon: "folder-outline"
            text: card.folder
        }
        RowLayout {
            Fact {
                Layout.fillWidth: true
                Layout.preferredWidth: 1
                icon: "camera"
                text: Texts.get("event_shots", {
                    count: card.shots
                })
            }
            Fact {
                Layout.fillWidth: true
                Layout.preferredWidth: 1
                icon: "printer"
                text: Texts.get("event_prints", {
                    count: card.prints
                })
            }
        }
        Item {
            Layout.fillHeight: true
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 8

            AppButton {
                objectName: "edit-" + card.eventId
                kind: AppButton.Plain
                icon.name: "pencil"
                text: Texts.get("event_edit")
                onClicked: card.editAsked()
            }
            AppButton {
                objectName: "start-" + card.eventId
                visible: card.isOpen
                enabled: !card.isBusy
                icon.name: "play"
                text: Texts.get("event_start")
                onClicked: card.startAsked()
            }
        }
    }
}
