import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

// The operator's start page: the present event, the state of the devices, and the ways to all other work. What it shows
// comes from the rooms.
PageColumn {
    id: bench

    required property DeviceSummary devices
    required property CardList cards

    signal devicesAsked

    PageHeader {
        title: Texts.get("nav_dashboard")
        subtitle: Texts.get("nav_dashboard_sub")

        DeviceChips {
            devices: bench.devices
            onAsked: bench.devicesAsked()
        }
    }
    Item {
        id: top

        readonly property bool wide: width >= 1000
        readonly property real gap: 20

        width: parent.width
        height: wide ? Math.max(left.height, right.height) : right.y + right.height

        Column {
            id: left

            width: top.wide ? (top.width - top.gap) * 19 / 29 : top.width
            spacing: Theme.gap

            CardColumn {
                width: parent.width
                cards: bench.cards.at(WorkbenchPlace.CurrentEvent)
            }
            CardColumn {
                width: parent.width
                cards: bench.cards.at(WorkbenchPlace.Statistics)
            }
        }
        Column {
            id: right

            x: top.wide ? left.width + top.gap : 0
            y: top.wide ? 0 : left.height + top.gap
            width: top.width - x
            spacing: Theme.gap

            StatusCard {
                cards: bench.cards.at(WorkbenchPlace.StatusTiles)
            }
            QuickStartCard {
                cards: bench.cards.at(WorkbenchPlace.QuickStart)
            }
        }
    }
    CardColumn {
        width: parent.width
        cards: bench.cards.at(WorkbenchPlace.RecentEvents)
    }
    AppText {
        role: AppText.Section
        text: Texts.get("home_more_entries")
    }
    CardColumn {
        width: parent.width
        cards: bench.cards.at(WorkbenchPlace.QuickEntries)
    }
}
