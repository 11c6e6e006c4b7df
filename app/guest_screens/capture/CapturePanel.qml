import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// Beside the live picture: the tools, the photos of this session, and the button that takes them.
Item {
    id: panel

    required property CaptureScreenModel model
    required property bool templateShown

    signal showTemplate(bool shown)
    signal switchTemplate

    Flickable {
        id: flow

        objectName: "capturePanelCards"
        anchors.fill: parent
        anchors.bottomMargin: start.height + 12
        contentHeight: cards.height
        boundsBehavior: Flickable.StopAtBounds
        clip: true

        Column {
            id: cards

            width: parent.width
            spacing: 12

            CaptureSidePanel {
                width: parent.width
                model: panel.model
                templateShown: panel.templateShown
                onShowTemplate: shown => panel.showTemplate(shown)
            }
            PhotoPanel {
                width: parent.width
                model: panel.model
                onSwitchTemplate: panel.switchTemplate()
            }
        }
        FlickStop {
            list: flow
        }
    }
    RecordButton {
        anchors.bottom: parent.bottom
        width: parent.width
        visible: panel.model.tools.recording.chosen
        recording: panel.model.tools.recording
    }
    AppButton {
        id: start

        objectName: "shutterButton"
        anchors.bottom: parent.bottom
        width: parent.width
        implicitHeight: 64
        font.pixelSize: 18
        visible: !panel.model.tools.recording.chosen
        enabled: panel.model.canShoot
        icon.name: panel.model.busy ? "timer-sand" : "camera"
        text: panel.model.busy ? Texts.get("capture_busy") : Texts.get("capture_start")
        onClicked: panel.model.shoot(this)
    }
}
