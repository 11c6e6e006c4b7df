import QtQuick
import QtQuick.Layouts
import Kiosk.GuestScreens
import Kiosk.Ui

// How far the guest is, the way out, and the panel's button.
RowLayout {
    id: bar

    required property CaptureScreenModel model
    required property bool panelOpen

    readonly property bool compact: width < 1060
    readonly property string progress: model.tools.recording.chosen ? Texts.get("capture_wish_video") : Texts.get("capture_progress", {
        shot: model.shot,
        total: model.photos.length
    })

    signal togglePanel
    signal leave

    spacing: 12

    Icon {
        visible: bar.panelOpen
        name: "camera"
        size: 22
        color: Theme.brand
    }
    AppText {
        Layout.fillWidth: true
        visible: bar.panelOpen
        role: AppText.Section
        text: bar.model.eventName || Texts.get("capture_welcome")
        elide: Text.ElideRight
    }
    AppText {
        visible: bar.panelOpen && !bar.compact
        role: AppText.Secondary
        text: bar.progress
    }
    Rectangle {
        objectName: "captureProgress"
        visible: !bar.panelOpen
        implicitWidth: chip.implicitWidth + 36
        implicitHeight: 48
        radius: 24
        color: Theme.guestBar

        AppText {
            id: chip

            anchors.centerIn: parent
            role: AppText.Section
            text: bar.progress
            color: Theme.guestText
        }
    }
    Item {
        Layout.fillWidth: true
        visible: !bar.panelOpen
    }
    CaptureBarButton {
        objectName: "albumCodeButton"
        visible: bar.panelOpen && bar.model.tools.hasCode
        overPicture: false
        icon.name: "qrcode"
        text: Texts.get("capture_album_code")
        onClicked: bar.model.tools.showCode()
    }
    CaptureBarButton {
        objectName: "panelButton"
        overPicture: !bar.panelOpen
        icon.name: bar.panelOpen ? "arrow-expand" : "view-list"
        text: bar.panelOpen ? Texts.get("capture_hide_tools") : Texts.get("capture_show_tools")
        onClicked: bar.togglePanel()
    }
    CaptureBarButton {
        objectName: "backButton"
        overPicture: !bar.panelOpen
        icon.name: "close"
        text: Texts.get("capture_exit_group")
        onClicked: bar.leave()
    }
}
