import QtQuick
import Kiosk.GuestScreens

Row {
    id: chips

    required property WelcomeModel model

    spacing: 20

    FeatureChip {
        visible: chips.model.quickStart
        icon: "flash"
        label: "3秒快速启动"
        labelEn: "INSTANT START"
    }
    FeatureChip {
        visible: chips.model.autoPrint
        icon: "file-pdf"
        label: "自动打印"
        labelEn: "AUTO PRINT"
    }
    FeatureChip {
        visible: chips.model.offline
        icon: "wifi-off"
        label: "离线可用"
        labelEn: "OFFLINE READY"
    }
}
