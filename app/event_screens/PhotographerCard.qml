import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// One subject of the photographer's tab.
PlainCard {
    id: card

    required property string icon
    required property string title

    radius: 14
    padding: 16
    spacing: 10

    RowLayout {
        spacing: 8

        Icon {
            name: card.icon
            size: 16
            color: Theme.brand
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            font.weight: Font.DemiBold
            color: Theme.text
            text: card.title
            wrapMode: Text.Wrap
        }
    }
}
