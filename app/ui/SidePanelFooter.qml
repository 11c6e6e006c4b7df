import QtQuick

// Says that the operator is at work, and gives the booth back to the guests.
Item {
    id: footer

    signal leaveConsole

    implicitHeight: 64

    Line {
        x: 12
        width: parent.width - 24
    }
    Rectangle {
        id: avatar

        x: 16
        anchors.verticalCenter: parent.verticalCenter
        width: 34
        height: 34
        radius: 17
        color: Theme.brandTint

        Icon {
            anchors.centerIn: parent
            name: "account-settings-variant"
            size: 18
            color: Theme.brand
        }
    }
    Column {
        anchors.left: avatar.right
        anchors.leftMargin: 10
        anchors.right: button.left
        anchors.rightMargin: 6
        anchors.verticalCenter: parent.verticalCenter

        AppText {
            width: parent.width
            role: AppText.Label
            text: Texts.get("admin_mode")
            elide: Text.ElideRight
        }
        AppText {
            width: parent.width
            role: AppText.Caption
            color: Theme.text
            text: Texts.get("admin_mode_sub")
            elide: Text.ElideRight
        }
    }
    IconButton {
        id: button

        objectName: "leaveConsole"
        anchors.right: parent.right
        anchors.rightMargin: 10
        anchors.verticalCenter: parent.verticalCenter
        icon.name: "exit-to-app"
        text: Texts.get("compose_home")
        color: Theme.brandText
        background: Rectangle {
            radius: Theme.radius
            color: footer.enabled ? Theme.brand : Theme.trackOff
        }
        onClicked: footer.leaveConsole()
    }
}
