import QtQuick
import Kiosk.ConsoleScreens

// The start page, "/" and "/dashboard".
Item {
    id: page

    required property HomeModel model

    signal openRoute(string route, var values)

    Loader {
        anchors.fill: parent
        sourceComponent: page.model.kiosk ? guests : workbench
    }
    Component {
        id: guests

        KioskHome {
            welcome: page.model.welcome
            devices: page.model.devices
            display: page.model.display
            phones: page.model.phones
            windowed: page.model.windowed
            onDevicesAsked: deviceDialog.open()
            onOpenConsole: page.model.openConsole()
            onOpenGallery: page.model.openGallery()
            onMinimize: page.model.minimize()
            onToggleWindow: page.model.toggleWindow()
            onExit: page.model.exit()
        }
    }
    Component {
        id: workbench

        Workbench {
            devices: page.model.devices
            cards: page.model.workbench
            onDevicesAsked: deviceDialog.open()
        }
    }
    DeviceStatusDialog {
        id: deviceDialog

        devices: page.model.devices
        onCentreAsked: page.model.openDevices()
    }
}
