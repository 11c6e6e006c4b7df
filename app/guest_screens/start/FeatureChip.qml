import QtQuick
import Kiosk.Ui

// Tells guests one thing that the booth can do.
Rectangle {
    id: chip

    property string icon
    property string label
    property string labelEn

    implicitWidth: row.implicitWidth + 32
    implicitHeight: row.implicitHeight + 20
    radius: Theme.radius
    color: "#E0FFFFFF"
    border.color: "#80FFFFFF"

    Row {
        id: row

        anchors.centerIn: parent
        spacing: 10

        Icon {
            anchors.verticalCenter: parent.verticalCenter
            name: chip.icon
            size: 21
            color: Theme.success
        }
        Column {
            AppText {
                font.pixelSize: 14
                font.weight: Font.Bold
                text: chip.label
            }
            AppText {
                font.pixelSize: 10
                font.weight: Font.DemiBold
                color: Theme.textSecondary
                text: chip.labelEn
            }
        }
    }
}
