import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

// The operator's start page: the state of the devices, and ways to what is needed most.
Column {
    id: bench

    required property DeviceSummary devices

    signal openRoute(string route)

    readonly property var entries: [
        ["/session-flow", "camera", "home_new_session"],
        ["/events", "calendar-text", "event_list"],
        ["/beauty-filter", "face", "nav_beauty"],
        ["/settings", "settings", "home_system_settings"]
    ]

    spacing: 24

    PageHeader {
        title: Texts.get("nav_dashboard")
        subtitle: Texts.get("nav_dashboard_sub")

        DeviceChips {
            devices: bench.devices
        }
    }
    Grid {
        id: grid

        readonly property real entryWidth: (width - (columns - 1) * spacing) / columns

        width: parent.width
        columns: width < 1000 ? 2 : 4
        spacing: Theme.gap

        Repeater {
            model: bench.entries
            delegate: AppButton {
                required property var modelData
                required property int index

                objectName: "quick" + modelData[0]
                kind: index === 0 ? AppButton.Filled : AppButton.Outlined
                width: grid.entryWidth
                implicitHeight: 72
                font.pixelSize: 16
                icon.name: modelData[1]
                text: Texts.get(modelData[2])
                onClicked: bench.openRoute(modelData[0])
            }
        }
    }
}
