import QtQuick
import Kiosk.Ui

// While the camera takes the photo.
Rectangle {
    id: veil

    required property bool overPicture // the guests see how they stand until the photo comes
    required property int shot
    required property int total
    property string animation // the maker's, in place of the spinner

    objectName: "shootingVeil"
    color: overPicture ? "transparent" : Theme.guestBar

    Column {
        anchors.horizontalCenter: parent.horizontalCenter
        anchors.bottom: parent.bottom
        anchors.bottomMargin: 48
        spacing: 12

        CaptureAnimation {
            anchors.horizontalCenter: parent.horizontalCenter
            source: veil.animation
            size: 72
        }
        BusySpinner {
            anchors.horizontalCenter: parent.horizontalCenter
            visible: veil.animation === ""
            size: 48
            color: Theme.gold
        }
        ShadowText {
            anchors.horizontalCenter: parent.horizontalCenter
            role: AppText.Title
            text: "拍摄中..."
        }
        Rectangle {
            anchors.horizontalCenter: parent.horizontalCenter
            width: label.implicitWidth + 32
            height: label.implicitHeight + 16
            radius: height / 2
            color: Theme.guestBar
            border.color: Theme.gold

            AppText {
                id: label

                anchors.centerIn: parent
                role: AppText.Section
                text: "第 " + veil.shot + " / " + veil.total + " 张"
                color: Theme.gold
            }
        }
    }
}
