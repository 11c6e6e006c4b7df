import QtQuick
import Kiosk.Ui

// Why no photo came. The start button below it goes on where the session stopped.
Rectangle {
    id: card

    property alias text: reason.text

    objectName: "captureError"
    width: Math.min(540, parent.width - 40)
    height: Math.max(reason.implicitHeight, icon.height) + 40
    radius: 20
    color: Theme.dangerTint

    Icon {
        id: icon

        x: 24
        anchors.verticalCenter: parent.verticalCenter
        name: "alert-circle-outline"
        size: 36
        color: Theme.danger
    }
    AppText {
        id: reason

        anchors.left: icon.right
        anchors.right: parent.right
        anchors.margins: 20
        anchors.verticalCenter: parent.verticalCenter
        role: AppText.Section
        wrapMode: Text.Wrap
    }
}
