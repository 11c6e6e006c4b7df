import QtQuick
import Kiosk.Ui

// One photo of the session: taken, next, or still to come.
Rectangle {
    id: row

    required property int number
    required property var photo // a SlotPhoto
    required property bool current
    required property bool locked

    readonly property bool kept: photo.kept

    signal view

    implicitHeight: Math.max(54, texts.height) + 20
    radius: Theme.radius
    color: current ? Theme.brandTint : Theme.page
    border.color: current ? Theme.brand : Theme.outline

    Rectangle {
        id: tile

        x: 10
        anchors.verticalCenter: parent.verticalCenter
        width: 52
        height: 54
        radius: 5
        color: Theme.track

        Icon {
            anchors.centerIn: parent
            visible: !row.kept
            name: row.current ? "camera" : "image"
            size: 22
            color: row.current ? Theme.brand : Theme.textMuted
        }
        PictureView {
            anchors.fill: parent
            visible: row.kept
            fills: true
            picture: row.photo.picture
        }
    }
    Column {
        id: texts

        anchors.left: tile.right
        anchors.right: parent.right
        anchors.margins: 10
        anchors.verticalCenter: parent.verticalCenter

        AppText {
            role: AppText.Strong
            text: Texts.get("capture_shot_number", {
                shot: row.number
            })
        }
        AppText {
            topPadding: 3
            role: AppText.Secondary
            text: row.kept ? Texts.get("capture_kept") : row.current ? Texts.get("capture_ready") : Texts.get("capture_waiting")
        }
        AppButton {
            objectName: "viewPhoto" + row.number
            visible: row.kept
            leftPadding: 0
            implicitHeight: 44
            kind: AppButton.Plain
            enabled: !row.locked
            text: Texts.get("capture_view_retake")
            onClicked: row.view()
        }
    }
}
