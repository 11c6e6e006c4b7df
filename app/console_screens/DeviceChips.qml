import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

// Tells the operator at a glance whether the booth can shoot, and how many devices it has. A tap asks which.
Row {
    id: chips

    required property DeviceSummary devices

    readonly property int count: devices.cameras.length + devices.printers.length

    signal asked

    spacing: 10

    component Chip: HeaderChip {
        implicitHeight: 36
        tappable: true
        fill: Theme.surface
        outline: Theme.outline
        onClicked: chips.asked()
    }

    Chip {
        objectName: "systemState"
        icon.name: "radiobox-marked"
        iconColour: chips.devices.cameras.length > 0 ? Theme.success : Theme.gold
        text: Texts.get("home_system_online")
    }
    Chip {
        objectName: "deviceCount"
        icon.name: "cellphone-link"
        iconColour: chips.count > 0 ? Theme.brand : Theme.textMuted
        text: chips.count + " " + Texts.get("home_devices_count")
    }
}
