import QtQuick
import Kiosk.Ui

Column {
    id: failure

    signal retry
    signal leave

    spacing: 20

    Icon {
        anchors.horizontalCenter: parent.horizontalCenter
        name: "image-broken-variant"
        size: 72
        color: Theme.danger
    }
    AppText {
        width: parent.width
        role: AppText.Display
        text: Texts.get("compose_failed")
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
    }
    AppText {
        width: parent.width
        font.pixelSize: 20
        text: Texts.get("compose_photos_safe")
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
    }
    Row {
        anchors.horizontalCenter: parent.horizontalCenter
        topPadding: 16
        spacing: 16

        AppButton {
            objectName: "finishButton"
            implicitHeight: 64
            kind: AppButton.Outlined
            font.pixelSize: 20
            icon.name: "home"
            text: Texts.get("compose_home")
            onClicked: failure.leave()
        }
        AppButton {
            objectName: "retryButton"
            implicitWidth: 200
            implicitHeight: 64
            font.pixelSize: 20
            icon.name: "refresh"
            text: Texts.get("common_retry")
            onClicked: failure.retry()
        }
    }
}
