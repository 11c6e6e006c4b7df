import QtQuick
import Kiosk.CameraControl
import Kiosk.GuestScreens
import Kiosk.Ui

// Guests see themselves and are photographed. The live picture fills the window until they open the panel beside it.
Rectangle {
    id: page

    required property CaptureScreenModel model

    property bool panelOpen: false
    property bool templateShown: false
    readonly property real zoom: Math.max(1, Theme.guestZoom(page)) // guests stand two metres away

    readonly property RecordingModel recording: model.tools.recording

    function askToLeave() {
        if (page.model.exitQuestion === "")
            page.model.leave();
        else
            exitQuestion.ask();
    }

    color: Theme.page

    Item {
        id: canvas

        readonly property bool portrait: height > width
        readonly property int margin: width >= 900 ? 20 : 12
        readonly property int middleY: width >= 900 ? 8 : 64 // of what stands in the middle: above, or below the bar

        width: page.width / page.zoom
        height: page.height / page.zoom
        scale: page.zoom
        transformOrigin: Item.TopLeft

        CaptureLiveArea {
            x: page.panelOpen ? canvas.margin : 0
            y: page.panelOpen ? 60 : 0
            width: page.panelOpen && !canvas.portrait ? panel.x - 12 - x : canvas.width - 2 * x
            height: page.panelOpen ? (canvas.portrait ? panel.y : canvas.height) - 12 - y : canvas.height
            visible: !page.model.review.shown
            model: page.model
            whole: page.panelOpen
            templateShown: page.templateShown && !page.recording.recording
            onLeave: page.askToLeave()
        }
        CapturePanel {
            id: panel

            x: canvas.portrait ? canvas.margin : canvas.width - width - canvas.margin
            y: canvas.portrait ? canvas.height - height - 12 : 60
            width: canvas.portrait ? canvas.width - 2 * canvas.margin : Math.min(264, Math.max(224, 0.18 * canvas.width))
            height: canvas.portrait ? Math.min(480, Math.max(280, 0.32 * canvas.height)) : canvas.height - 72
            visible: page.panelOpen && !page.model.review.shown
            model: page.model
            templateShown: page.templateShown
            onShowTemplate: shown => page.templateShown = shown
            onSwitchTemplate: templates.open = true
        }
        CaptureTopBar {
            visible: !page.model.review.shown
            x: canvas.margin
            y: 8
            width: canvas.width - 2 * canvas.margin
            model: page.model
            panelOpen: page.panelOpen
            onTogglePanel: {
                page.panelOpen = !page.panelOpen;
                page.templateShown = false;
            }
            onLeave: page.askToLeave()
        }
        CaptureBarButton {
            objectName: "capture-camera-settings-compact"
            x: canvas.width - width - canvas.margin
            y: 64
            visible: !page.panelOpen && page.model.tools.canAdjust
            icon.name: "tune"
            text: Texts.get("params_title")
            onClicked: page.model.tools.openSettings()
        }
        GuestActionButton {
            objectName: "shutterButton"
            anchors.horizontalCenter: parent.horizontalCenter
            anchors.bottom: parent.bottom
            anchors.bottomMargin: 96 // above the caption
            height: 116
            room: canvas.width - 40
            visible: !page.recording.chosen && !page.panelOpen && !page.model.busy && !page.model.tools.settings && (page.model.searching || page.model.cameraId !== "")
            enabled: page.model.canShoot
            icon.name: "camera"
            text: enabled ? Texts.get("capture_start") : Texts.get("capture_connecting")
            subtitle: enabled ? "Start Photo Session" : "Connecting Camera"
            onClicked: page.model.shoot(this)
        }
        RecordModeSwitch {
            anchors.horizontalCenter: parent.horizontalCenter
            y: canvas.middleY
            visible: !page.panelOpen && page.model.tools.canAdjust && (canvas.middleY === 8 || page.model.error === "")
            recording: page.recording
        }
        RecordButton {
            anchors.horizontalCenter: parent.horizontalCenter
            anchors.bottom: parent.bottom
            anchors.bottomMargin: 24
            width: Math.min(540, canvas.width - 40)
            visible: page.recording.chosen && !page.panelOpen && !page.model.tools.settings && page.model.cameraId !== ""
            overPicture: true
            recording: page.recording
        }
        MouseArea { // while the camera is adjusted, a tap beside the panel ends that and nothing else
            anchors.fill: parent
            visible: page.model.tools.settings !== null
            onClicked: page.model.tools.closeSettings()

            Accessible.role: Accessible.Button
            Accessible.name: Texts.get("capture_close_camera_settings")
        }
        Repeater { // at most one, which keeps its model to its end
            model: page.model.tools.settings ? [page.model.tools.settings] : []

            CameraSettingsPanel {
                required property CameraSettingsModel modelData

                model: modelData
                besidePanel: page.panelOpen
                zoom: page.zoom
                onCloseAsked: page.model.tools.closeSettings()
            }
        }
        TemplateSwitchSheet {
            id: templates

            anchors.fill: parent
            tools: page.model.tools
        }
        SavedVideo {
            anchors.fill: parent
            visible: page.model.tools.videoShown
            tools: page.model.tools
            onLeave: page.askToLeave()
            onDone: page.model.endVideo()
        }
        ShotReviewPanel {
            anchors.fill: parent
            visible: page.model.review.shown
            review: page.model.review
            hasCode: page.model.tools.hasCode
            animation: page.model.tools.celebrateAnimation
            onLeave: page.askToLeave()
            onCodeAsked: page.model.tools.showCode()
        }
    }
    ExitQuestion {
        id: exitQuestion

        zoom: page.zoom
        model: page.model
    }
}
