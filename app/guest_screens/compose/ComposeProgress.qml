import QtQuick
import Kiosk.Ui

// Usually the picture is there at once: only who waits sees this.
Column {
    id: progress

    signal leave

    spacing: 32
    enabled: opacity > 0 // what nobody sees takes no taps
    onVisibleChanged: if (visible)
        entrance.restart()

    SequentialAnimation {
        id: entrance

        running: true

        PropertyAction {
            target: progress
            property: "opacity"
            value: 0
        }
        PauseAnimation {
            duration: 400
        }
        NumberAnimation {
            target: progress
            property: "opacity"
            to: 1
            duration: 250
        }
    }
    BusySpinner {
        anchors.horizontalCenter: parent.horizontalCenter
        size: 72
    }
    AppText {
        anchors.horizontalCenter: parent.horizontalCenter
        role: AppText.Title
        text: Texts.get("compose_processing")
    }
    AppButton {
        objectName: "leaveButton"
        anchors.horizontalCenter: parent.horizontalCenter
        implicitHeight: 64
        kind: AppButton.Outlined
        font.pixelSize: 20
        icon.name: "camera"
        text: Texts.get("compose_return_capture")
        onClicked: progress.leave()
    }
}
