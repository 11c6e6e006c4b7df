import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// What the booth needs at the event, a tile for each thing.
PlainCard {
    id: card

    required property var cards

    implicitHeight: 250
    spacing: 4

    AppText {
        role: AppText.Section
        text: Texts.get("home_state")
    }
    AppText {
        role: AppText.Secondary
        text: Texts.get("home_state_hint")
    }
    CardColumn {
        Layout.fillWidth: true
        Layout.topMargin: 8
        spacing: 4
        cards: card.cards
    }
    Item {
        Layout.fillHeight: true
    }
}
