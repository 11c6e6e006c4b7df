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
        fill: Theme.surface
        outline: Theme.outline
    }

    Chip {
        icon.name: "radiobox-marked"
        iconColour: chips.devices.cameras > 0 ? Theme.success : Theme.gold
        text: Texts.get("home_system_online")
    }
    Chip {
        icon.name: "cellphone-link"
        iconColour: chips.count > 0 ? Theme.brand : Theme.textMuted
        text: chips.count + " " + Texts.get("home_devices_count")
    }
}
