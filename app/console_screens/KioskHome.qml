import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.GuestScreens
import Kiosk.Ui

// What guests see between sessions, and the operator's small controls above it.
Item {
    id: home

    required property WelcomeModel welcome
    required property DeviceSummary devices
    required property DisplayModel display
    required property PhoneCardModel phones
    required property bool windowed

    signal devicesAsked
    signal openConsole
    signal openGallery
    signal minimize
    signal toggleWindow
    signal exit

    readonly property real zoom: Theme.guestZoom(home)

    component Tile: Rectangle {
        radius: Theme.radius
        color: Theme.surface
        border.color: Theme.outline
    }

    WelcomeBackground {
        anchors.fill: parent
        model: home.welcome
        zoom: home.zoom
    }
    Row {
        x: 24
        y: 16
        spacing: 10

        DeviceChips {
            devices: home.devices
            onAsked: home.devicesAsked()
        }
        HeaderChip {
            objectName: "kioskGallery"
            implicitHeight: 36
            tappable: true
            fill: Theme.surface
            outline: Theme.outline
            icon.name: "image-multiple"
            iconColour: Theme.success
            text: Texts.get("nav_gallery")
            onClicked: home.openGallery()
        }
    }
    Row {
        anchors.right: parent.right
        anchors.top: parent.top
        anchors.margins: 16
        anchors.rightMargin: 24
        spacing: 10

        PreviewScaleMenu {
            background: Tile {}
            chosen: home.display.previewScale
            onPicked: scale => home.display.previewScale = scale
        }
        IconButton {
            objectName: "consoleSettings"
            icon.name: "settings"
            text: Texts.get("home_open_console")
            background: Tile {}
            onClicked: home.openConsole()
        }
        WindowControls {
            anchors.verticalCenter: parent.verticalCenter
            canMaximize: home.windowed
            onMinimize: home.minimize()
            onToggleMaximized: home.toggleWindow()
            onExit: home.exit()
        }
    }
    WelcomeHero {
        anchors.fill: parent
        model: home.welcome
        zoom: home.zoom
        showTitle: home.devices.cameras.length > 0
    }
    PhoneCard {
        anchors.right: parent.right
        anchors.rightMargin: 24
        anchors.bottom: parent.bottom
        anchors.bottomMargin: 100
        scale: Math.max(1, Math.min(home.width, home.height) / 1080) // a phone reads it from where guests stand
        transformOrigin: Item.BottomRight
        model: home.phones
        upright: home.width < home.height
    }
    FeatureChips {
        anchors.horizontalCenter: parent.horizontalCenter
        anchors.bottom: parent.bottom
        anchors.bottomMargin: 24
        scale: home.zoom
        transformOrigin: Item.Bottom
        model: home.welcome
    }
}
