import QtQuick

// Above the operator's pages on a standing screen.
Rectangle {
    id: bar

    signal navigate(string route)
    signal openMenu

    implicitHeight: 64
    color: Theme.surface

    AppButton {
        objectName: "accountEntry"
        x: 12
        anchors.verticalCenter: parent.verticalCenter
        kind: AppButton.Plain
        icon.name: "camera"
        text: Texts.get("account_brand")
        onClicked: bar.navigate("/account-center")
    }
    IconButton {
        objectName: "portrait-open-menu"
        anchors.right: parent.right
        anchors.rightMargin: 16
        anchors.verticalCenter: parent.verticalCenter
        icon.name: "menu"
        text: Texts.get("nav_all")
        onClicked: bar.openMenu()
    }
    Line {
        anchors.bottom: parent.bottom
        width: parent.width
    }
}
