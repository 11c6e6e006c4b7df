import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

// Tells the operator at a glance whether the booth can shoot, and how many devices it has.
Row {
    id: chips

    required property DeviceSummary devices

    readonly property int count: devices.cameras + devices.printers

    spacing: 10

    component Chip: HeaderChip {
        implicitHeight: 36
        color: Theme.surface
        border.color: Theme.outline
    }

    Chip {
        icon: "radiobox-marked"
        iconColour: chips.devices.cameras > 0 ? Theme.success : Theme.gold
        label: Texts.get("home_system_online")
    }
    Chip {
        icon: "cellphone-link"
        iconColour: chips.count > 0 ? Theme.brand : Theme.textMuted
        label: chips.count + " " + Texts.get("home_devices_count")
    }
}
