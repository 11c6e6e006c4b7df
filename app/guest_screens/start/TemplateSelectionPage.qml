import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// "/template-select": between the start button and the camera.
Rectangle {
    id: page

    required property TemplateSelectionModel model

    readonly property real zoom: Theme.guestZoom(page)
    readonly property bool compact: width < 900
    readonly property real headerHeight: compact ? 68 : 76
    readonly property real stripHeight: Math.min(Math.max(230, Math.min(620, (width >= height ? 0.5 : 0.34) * height)), Math.max(height - headerHeight - 110 * zoom, 0))
    readonly property var chosen: model.templates[model.selected]

    color: Theme.guestPage

    CameraBackdrop {
        anchors.fill: parent
        camera: page.model.camera
    }
    Rectangle {
        anchors.fill: parent
        gradient: Gradient {
            GradientStop {
                position: 0
                color: "#B3000000"
            }
            GradientStop {
                position: 0.18
                color: "#00000000"
            }
            GradientStop {
                position: 0.4
                color: "#1A000000"
            }
            GradientStop { // the templates stand out from the faces behind them
                position: 0.55
                color: "#A6000000"
            }
            GradientStop {
                position: 1
                color: "#CC000000"
            }
        }
    }
    Row {
        x: page.compact ? 20 : 32
        height: page.headerHeight
        spacing: 10
        scale: page.zoom
        transformOrigin: Item.TopLeft

        Icon {
            anchors.verticalCenter: parent.verticalCenter
            name: "camera"
            size: 24
            color: Theme.guestText
        }
        AppText {
            anchors.verticalCenter: parent.verticalCenter
            role: AppText.Section
            color: Theme.guestText
            rightPadding: 14
            text: Texts.get("brand_name")
        }
        AppText {
            anchors.verticalCenter: parent.verticalCenter
            visible: page.width >= 1100
            color: Theme.guestText
            text: Texts.get("capture_template_hint")
        }
    }
    Column {
        anchors.horizontalCenter: parent.horizontalCenter
        y: page.headerHeight + Math.max(0, (strip.y - page.headerHeight - height) / 2)
        scale: page.zoom
        visible: page.model.camera.cameraId === ""
        spacing: 16

        Icon {
            anchors.horizontalCenter: parent.horizontalCenter
            name: "video-off"
            size: 44
            color: Theme.guestHint
        }
        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            role: AppText.Section
            color: Theme.guestText
            text: page.model.camera.searching ? Texts.get("template_camera_connecting") : Texts.get("template_camera_off")
        }
        RescanButton {
            anchors.horizontalCenter: parent.horizontalCenter
            visible: !page.model.camera.searching
            camera: page.model.camera
        }
    }
    TemplateCarousel {
        id: strip

        objectName: "template-selection-filmstrip"
        anchors.horizontalCenter: parent.horizontalCenter
        anchors.bottom: parent.bottom
        anchors.bottomMargin: 86 * page.zoom
        width: Math.min(0.92 * page.width, page.width - (page.compact ? 32 : 56))
        height: page.stripHeight
        enabled: !page.model.leaving
        zoom: page.zoom
        templates: page.model.templates
        selected: page.model.selected
        onSelect: index => page.model.select(index)

        Accessible.name: page.chosen ? Texts.get("capture_selected_template", {
            name: page.chosen.name
        }) : Texts.get("capture_swipe_templates")
    }
    Rectangle {
        anchors.centerIn: strip
        visible: page.model.templates.length === 0
        width: message.width + 64
        height: message.height + 40
        radius: Theme.cardRadius
        color: Theme.guestBar
        scale: page.zoom

        AppText {
            id: message

            anchors.centerIn: parent
            role: AppText.Section
            color: Theme.guestText
            text: page.model.loaded ? Texts.get("template_none") : Texts.get("template_loading")
        }
    }
    Row {
        anchors.horizontalCenter: parent.horizontalCenter
        anchors.bottom: parent.bottom
        anchors.bottomMargin: 16
        spacing: 12
        scale: page.zoom
        transformOrigin: Item.Bottom

        AppButton {
            objectName: "backButton"
            minimumWidth: page.compact ? 140 : 152
            implicitHeight: 52
            kind: AppButton.Outlined
            font.pixelSize: 16
            enabled: !page.model.leaving
            icon.name: "arrow-left"
            text: Texts.get("capture_return_home")
            onClicked: page.model.goBack()
        }
        AppButton {
            objectName: "template-selection-proceed"
            minimumWidth: page.compact ? 280 : 320
            implicitHeight: 52
            font.pixelSize: 18
            enabled: page.model.selected >= 0
            busy: page.model.leaving
            icon.name: "arrow-right"
            text: page.model.leaving ? Texts.get("capture_opening") : Texts.get("capture_use_template")
            onClicked: {
                strip.settle();
                page.model.proceed();
            }
        }
    }
}
