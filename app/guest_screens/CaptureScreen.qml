import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// Guests see themselves and are photographed. The live picture fills the window until they open the panel beside it.
Rectangle {
    id: page

    required property CaptureScreenModel model

    property bool panelOpen: false
    readonly property bool portrait: height > width
    readonly property int margin: width >= 900 ? 20 : 12

    function askToLeave() {
        if (!page.model.busy)
            return page.model.leave();
        exitQuestion.ask();
    }

    color: Theme.page

    CaptureLiveArea {
        id: live

        x: page.panelOpen ? page.margin : 0
        y: page.panelOpen ? 60 : 0
        width: page.panelOpen && !page.portrait ? panel.x - 12 - x : page.width - 2 * x
        height: page.panelOpen ? (page.portrait ? panel.y : page.height) - 12 - y : page.height
        visible: !page.model.review.shown
        model: page.model
        whole: page.panelOpen
        bottomSpace: page.panelOpen ? 0 : startArea.height
        onLeave: page.askToLeave()
    }
    CapturePanel {
        id: panel

        x: page.portrait ? page.margin : page.width - width - page.margin
        y: page.portrait ? page.height - height - 12 : 60
        width: page.portrait ? page.width - 2 * page.margin : Math.min(264, Math.max(224, 0.18 * page.width))
        height: page.portrait ? Math.min(480, Math.max(280, 0.32 * page.height)) : page.height - 72
        visible: page.panelOpen
        model: page.model
    }
    CaptureTopBar {
        x: page.margin
        y: 8
        width: page.width - 2 * page.margin
        model: page.model
        panelOpen: page.panelOpen
        onTogglePanel: page.panelOpen = !page.panelOpen
        onLeave: page.askToLeave()
    }
    Item {
        id: startArea

        anchors.bottom: parent.bottom
        anchors.horizontalCenter: parent.horizontalCenter
        width: parent.width - 40
        height: start.height + 96 // the caption lies below

        GuestActionButton {
            id: start

            objectName: "shutterButton"
            anchors.horizontalCenter: parent.horizontalCenter
            visible: !page.panelOpen && !page.model.busy && (page.model.searching || page.model.cameraId !== "")
            implicitHeight: 112
            enabled: page.model.canShoot
            icon.name: "camera"
            text: page.model.canShoot ? Texts.get("capture_start", "开始拍摄") : Texts.get("capture_connecting", "等待相机连接")
            subtitle: page.model.canShoot ? "Start Photo Session" : "Connecting Camera"
            onClicked: page.model.shoot()
        }
    }
    ShotReviewPanel {
        anchors.fill: parent
        visible: page.model.review.shown
        review: page.model.review
        onLeave: page.askToLeave()
    }
    ExitQuestion {
        id: exitQuestion

        model: page.model
    }
}
