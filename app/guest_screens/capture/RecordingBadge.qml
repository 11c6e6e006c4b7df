import QtQuick
import Kiosk.Ui

// The guests are being recorded, and for how long.
Rectangle {
    id: badge

    property string time

    objectName: "recordingBadge"
    width: row.width + 32
    height: 36
    radius: 18
    color: "#8A000000"
    border.color: "#99F44336"

    Row {
        id: row

        anchors.centerIn: parent
        spacing: 8

        Rectangle {
            anchors.verticalCenter: parent.verticalCenter
            width: 10
            height: 10
            radius: 5
            color: "#F44336"
        }
        AppText {
            anchors.verticalCenter: parent.verticalCenter
            role: AppText.Strong
            text: "REC " + badge.time
            color: Theme.guestText
        }
    }
}
