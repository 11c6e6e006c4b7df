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
        title: Texts.get("nav_dashboard", "工作台")
        subtitle: Texts.get("nav_dashboard_sub", "现场状态 · 快捷开始")

        DeviceChips {
            devices: bench.devices
        }
    }
    CardColumn {
        width: parent.width
        cards: bench.cards
    }
}
