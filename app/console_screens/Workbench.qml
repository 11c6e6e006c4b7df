import QtQuick
import Kiosk.Ui

// The operator's start page: ways to what is needed most.
Column {
    id: bench

    signal openRoute(string route)

    readonly property var entries: [
        ["/session-flow", "camera", "home_new_session", "新的拍摄"],
        ["/gallery", "image-multiple", "home_view_gallery", "查看相册"],
        ["/device-center", "cellphone-link", "home_device_mgmt", "设备管理"],
        ["/settings", "settings", "home_system_settings", "系统设置"]
    ]

    spacing: 24

    PageHeader {
        width: parent.width
        title: Texts.get("nav_dashboard", "工作台")
        subtitle: Texts.get("nav_dashboard_sub", "现场状态 · 快捷开始")
    }
    Flow {
        width: parent.width
        spacing: 12

        Repeater {
            model: bench.entries
            delegate: AppButton {
                required property var modelData

                objectName: "quick" + modelData[0]
                kind: AppButton.Outlined
                implicitWidth: 200
                implicitHeight: 64
                icon.name: modelData[1]
                text: Texts.get(modelData[2], modelData[3])
                onClicked: bench.openRoute(modelData[0])
            }
        }
    }
}
