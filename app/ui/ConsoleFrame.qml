import QtQuick

// What stands around the open page: nothing for guests, the side panel for the operator, and on a standing screen bars
// above and below with the side panel in a drawer.
Item {
    id: frame

    property string route: "/dashboard"
    property string storeName
    property bool bare: true // the page has the window for itself
    property bool frameless: false
    default property alias content: page.data

    signal navigate(string route)
    signal leaveConsole
    signal minimize
    signal toggleWindow
    signal exit

    readonly property bool standing: height > width
    readonly property real barBelow: bottom.height
    readonly property real margin: bare ? 0 : width >= 1100 ? 28 : 20

    function go(route: string): void {
        drawer.close();
        if (route !== frame.route)
            navigate(route);
    }

    onRouteChanged: drawer.close()
    onBareChanged: drawer.close() // guests and operator have their start pages at the same route

    Component {
        id: menu

        SidePanel {
            route: frame.route
            storeName: frame.storeName
            frameless: frame.frameless
            onNavigate: route => frame.go(route)
            onLeaveConsole: {
                drawer.close();
                frame.leaveConsole();
            }
            onMinimize: frame.minimize()
            onToggleWindow: frame.toggleWindow()
            onExit: frame.exit()
        }
    }
    Loader {
        id: side

        active: !frame.bare && !frame.standing
        height: parent.height
        sourceComponent: menu
    }
    Rectangle {
        visible: side.active
        x: side.width
        width: 1
        height: parent.height
        color: Theme.outline
    }
    Loader {
        id: top

        z: 1 // the pages scroll below it
        active: !frame.bare && frame.standing
        width: parent.width
        sourceComponent: StandingTopBar {
            onNavigate: route => frame.go(route)
            onOpenMenu: drawer.open()
        }
    }
    Loader {
        id: bottom

        z: 1
        active: top.active
        width: parent.width
        anchors.bottom: parent.bottom
        sourceComponent: BottomNavBar {
            route: frame.route
            onNavigate: route => frame.go(route)
            onOpenMenu: drawer.open()
        }
    }
    Item {
        id: page

        anchors.fill: parent
        anchors.leftMargin: frame.margin + (side.active ? side.width + 1 : 0)
        anchors.rightMargin: frame.margin
        anchors.topMargin: frame.margin + (top.active ? top.height : 0)
        anchors.bottomMargin: frame.margin + (bottom.active ? bottom.height : 0)
    }
    // Not a popup: it belongs to the pages and is fitted into the window with them.
    MouseArea {
        id: drawer

        z: 2

        function open() {
            visible = true;
        }
        function close() {
            visible = false;
        }

        anchors.fill: parent
        visible: false
        hoverEnabled: true // what lies below notices no pointer
        onClicked: close()

        Rectangle {
            anchors.fill: parent
            color: Theme.veil
        }
        Loader {
            active: drawer.visible
            width: 280
            height: parent.height
            sourceComponent: menu
        }
    }
}
