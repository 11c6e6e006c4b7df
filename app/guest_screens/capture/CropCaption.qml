import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// Says what the outlines in the live picture mean.
Rectangle {
    id: caption

    required property cropGuide guide
    required property int shot
    required property bool cutOff

    anchors.horizontalCenter: parent.horizontalCenter
    anchors.bottom: parent.bottom
    anchors.bottomMargin: 16
    width: Math.min(parent.width - 32, column.implicitWidth + 28)
    height: column.height + 18
    radius: 10
    color: "#A6000000"

    Column {
        id: column

        anchors.centerIn: parent
        width: Math.min(implicitWidth, caption.parent.width - 60)
        spacing: 3

        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            role: AppText.Strong
            text: Texts.get("capture_crop_slot", {
                shot: caption.shot
            })
            color: Theme.guestText
        }
        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            role: AppText.Secondary
            text: {
                if (caption.cutOff)
                    return Texts.get("capture_crop_outside");
                return caption.guide.count > 1 ? Texts.get("capture_crop_multiple") : Texts.get("capture_crop_hint");
            }
            color: Theme.guestHint
        }
    }
}
