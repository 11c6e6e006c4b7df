import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

// The operator's start page: the state of the devices, and ways to what is needed most.
Column {
    id: bench

    required property DeviceSummary devices

    signal openRoute(string route)

    readonly property var entries: [
        ["/session-flow", "camera", "home_new_session", "新的拍摄"],
        ["/events", "calendar-text", "event_list", "活动列表"],
        ["/beauty-filter", "face", "nav_beauty", "美颜与滤镜"],
        ["/settings", "settings", "home_system_settings", "系统设置"]
    ]

    spacing: 24

    PageHeader {
        title: Texts.get("nav_dashboard", "工作台")
        subtitle: Texts.get("nav_dashboard_sub", "现场状态 · 快捷开始")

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
                text: Texts.get(modelData[2], modelData[3])
                onClicked: bench.openRoute(modelData[0])
            }
        }
    }
}
