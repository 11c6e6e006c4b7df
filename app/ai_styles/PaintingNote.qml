import QtQuick
import Kiosk.Ui

// Lies over the print that is there already, while the AI makes another one.
Rectangle {
    id: note

    property alias leaveText: leaveButton.text

    signal leave

    width: content.width + 48
    height: content.height + 40
    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    Column {
        id: content

        anchors.centerIn: parent
        spacing: 14

        Row {
            anchors.horizontalCenter: parent.horizontalCenter
            spacing: 14

            BusySpinner {
                anchors.verticalCenter: parent.verticalCenter
                size: 32
            }
            AppText {
                anchors.verticalCenter: parent.verticalCenter
                role: AppText.Heading
                text: Texts.get("compose_ai_generating")
            }
        }
        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            font.pixelSize: 17
            color: Theme.textSecondary
            text: Texts.get("ai_styles_no_need_to_wait")
        }
        AppButton {
            id: leaveButton

            objectName: "leavePaintingButton"
            anchors.horizontalCenter: parent.horizontalCenter
            implicitHeight: 56
            kind: AppButton.Outlined
            font.pixelSize: 18
            icon.name: "camera"
            text: Texts.get("compose_return_capture")
            onClicked: note.leave()
        }
    }
}
