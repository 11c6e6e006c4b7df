import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

// The operator's start page: the state of the devices, and the cards that the rooms bring.
Column {
    id: bench

    required property DeviceSummary devices
    required property CardList cards

    spacing: 24

    PageHeader {
        title: Texts.get("nav_dashboard")
        subtitle: Texts.get("nav_dashboard_sub")

        DeviceChips {
            devices: bench.devices
        }
    }
    CardColumn {
        width: parent.width
        cards: bench.cards
    }
}
