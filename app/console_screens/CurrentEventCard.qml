import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

// The event that is going on, and the way to its guests.
Rectangle {
    id: card

    required property CurrentEventModel model

    readonly property bool isRunning: model.name !== ""

    implicitHeight: 250
    radius: Theme.cardRadius
    color: Theme.text

    Column {
        x: 28
        y: 28
        width: parent.width - 2 * x - (strips.visible ? strips.width + 24 : 0)
        spacing: 10

        AppText {
            role: AppText.Label
            text: Texts.get("home_now")
            color: Theme.gold
        }
        AppText {
            width: parent.width
            role: AppText.Title
            text: card.isRunning ? card.model.name : Texts.get("home_no_event")
            color: Theme.guestText
            wrapMode: Text.Wrap
            maximumLineCount: 2
            elide: Text.ElideRight
        }
        AppText {
            width: parent.width
            text: card.isRunning ? card.model.date + "  ·  " + (card.model.place || Texts.get("home_no_place")) : Texts.get("home_no_event_hint")
            color: Theme.guestHint
            wrapMode: Text.Wrap
            maximumLineCount: 2
            elide: Text.ElideRight
        }
    }
    Row {
        x: 28
        anchors.bottom: parent.bottom
        anchors.bottomMargin: 28
        spacing: 10

        AppButton {
            objectName: "startGuests"
            implicitHeight: 48
            icon.name: "camera"
            text: Texts.get("home_enter")
            onClicked: card.model.start()
        }
        AppButton {
            objectName: "eventSettings"
            implicitHeight: 48
            kind: AppButton.Outlined
            text: Texts.get("home_event_settings")
            onClicked: card.model.openEvents()
        }
    }
    PictureStrips {
        id: strips

        anchors.right: parent.right
        anchors.rightMargin: 28
        anchors.verticalCenter: parent.verticalCenter
        visible: card.width >= 620
    }
}
