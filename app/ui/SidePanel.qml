import QtQuick

// The operator's list of pages, with the account above it and the way back to the guests below.
Rectangle {
    id: panel

    required property string route
    property string storeName
    property bool frameless: false // the window has no title bar, so its buttons stand here

    signal minimize
    signal toggleWindow
    signal exit
    signal navigate(string route)
    signal leaveConsole

    implicitWidth: 208
    color: Theme.track

    MouseArea {
        anchors.fill: parent // a tap between the entries means nothing
    }

    SidePanelBrand {
        id: brand

        width: parent.width
        storeName: panel.storeName
        onClicked: panel.navigate("/account-center")
    }
    AppText {
        id: label

        anchors.top: brand.bottom
        anchors.topMargin: 2
        x: 20
        role: AppText.Caption
        color: Theme.text
        text: Texts.get("menu_label")
    }
    ListView {
        id: pages

        anchors.top: label.bottom
        anchors.topMargin: 6
        anchors.bottom: controls.top
        anchors.bottomMargin: 6
        x: 12
        width: parent.width - 24
        clip: true
        spacing: 2
        boundsBehavior: Flickable.StopAtBounds
        model: ConsolePages.all
        delegate: SidePanelEntry {
            required property var modelData

            objectName: "nav" + modelData[0]
            width: ListView.view.width
            height: Math.max(32, Math.min(implicitHeight, ListView.view.height / ListView.view.count - 2)) // all of them, if it can be
            icon.name: modelData[1]
            text: Texts.get(modelData[2])
            selected: modelData[0] === panel.route
            onClicked: panel.navigate(modelData[0])
        }

        FlickStop {
            list: pages
        }
    }
    WindowControls {
        id: controls

        visible: panel.frameless
        height: visible ? implicitHeight : 0
        anchors.horizontalCenter: parent.horizontalCenter
        anchors.bottom: footer.top
        anchors.bottomMargin: visible ? 6 : 0
        onMinimize: panel.minimize()
        onToggleMaximized: panel.toggleWindow()
        onExit: panel.exit()
    }
    SidePanelFooter {
        id: footer

        anchors.bottom: parent.bottom
        width: parent.width
        onLeaveConsole: panel.leaveConsole()
    }
}
