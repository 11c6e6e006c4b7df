import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// The buttons with which most days begin.
PlainCard {
    id: card

    required property var cards

    visible: cards.length > 0

    AppText {
        role: AppText.Section
        text: Texts.get("home_quick_start")
    }
    CardColumn {
        Layout.fillWidth: true
        spacing: 10
        cards: card.cards
    }
}
