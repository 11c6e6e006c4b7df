import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// Shows the latest notice of the service; a new one takes its place. It floats near the bottom; on most guest pages and
// over a dialog at the top: their buttons are below.
Item {
    id: host

    required property NoticeService service
    property bool large: false // for guests, who stand two metres away
    property bool buttonsAbove: false // on this page for guests
    property real barBelow: 0 // the height of what it doesn't cover

    readonly property bool overDialog: Array.from(T.Overlay.overlay?.children ?? []).some(item => item.objectName === "veil")

    anchors.centerIn: parent
    width: parent ? parent.width / scale : 0
    height: parent ? parent.height / scale : 0
    scale: Theme.pageScale
    containmentMask: QtObject { // only the notice itself is in the way: no dialog below the rest could be scrolled
        function contains(place: point): bool {
            return false;
        }
    }

    Rectangle {
        id: notice

        readonly property color tone: [Theme.success, Theme.brand, Theme.danger][host.service.tone]

        objectName: "notice"
        visible: host.service.text !== ""
        anchors.horizontalCenter: parent.horizontalCenter
        y: host.overDialog || (host.large && !host.buttonsAbove) ? 24 : parent.height - host.barBelow - height - 20
        width: Math.min(row.implicitWidth + 32, parent.width - 40)
        height: row.height + 24
        radius: 10
        color: [Theme.successTint, "white", Theme.dangerTint][host.service.tone]
        border.color: Qt.rgba(tone.r, tone.g, tone.b, 0.2)

        Row {
            id: row

            x: 16
            y: 12
            width: parent.width - 32
            spacing: 10

            Icon {
                id: icon

                anchors.verticalCenter: parent.verticalCenter
                name: ["check-circle-outline", "information-outline", "alert-circle-outline"][host.service.tone]
                size: host.large ? 30 : 20
                color: notice.tone
            }
            Text {
                objectName: "noticeText"
                anchors.verticalCenter: parent.verticalCenter
                width: Math.min(implicitWidth, host.width - 102 - (action.visible ? action.width + 10 : 0))
                text: host.service.forGuests ? Texts.get(host.service.text, host.service.values) : host.service.text
                textFormat: Text.PlainText
                wrapMode: Text.Wrap
                font.pixelSize: host.large ? 22 : 13
                font.weight: Font.Medium
                color: Theme.text
            }
            AppButton {
                id: action

                objectName: "noticeAction"
                anchors.verticalCenter: parent.verticalCenter
                visible: text !== ""
                kind: AppButton.Plain
                text: host.service.actionLabel
                onClicked: host.service.act()
            }
        }
    }
}
