import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// An address of the album, to be typed by hand or taken along.
Rectangle {
    id: row

    required property string address
    property string icon: isSecure ? "earth" : "wifi"
    property bool plain: false // only to read
    property bool opens: false // in this machine's browser

    readonly property bool isSecure: address.startsWith("https:")

    signal copyAsked
    signal openAsked

    Layout.fillWidth: true
    width: parent?.width ?? 0
    implicitWidth: 320
    implicitHeight: Math.max(44, text.implicitHeight + 16)
    radius: Theme.radius
    color: Theme.page

    RowLayout {
        anchors.fill: parent
        anchors.leftMargin: 12
        anchors.rightMargin: row.plain ? 12 : 0
        spacing: 8

        Icon {
            name: row.icon
            size: 18
            color: row.isSecure ? Theme.success : Theme.brand
        }
        AppText {
            id: text

            objectName: "albumAddress"
            Layout.fillWidth: true
            role: AppText.Secondary
            font.weight: Font.DemiBold
            color: Theme.text
            text: row.address
            wrapMode: Text.WrapAnywhere
        }
        IconButton {
            objectName: "copyAddress"
            visible: !row.plain
            icon.name: "content-copy"
            text: Texts.get("album_link_copy")
            onClicked: row.copyAsked()
        }
        IconButton {
            objectName: "openAddress"
            visible: row.opens
            icon.name: "open-in-new"
            text: Texts.get("album_link_open")
            onClicked: row.openAsked()
        }
    }
}
