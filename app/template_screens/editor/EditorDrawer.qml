import QtQuick

// What stands beside the canvas on a wide window, over it on a narrow one.
Item {
    id: drawer

    readonly property alias place: place // for what it shows
    property real panelWidth: 320
    property bool atRight: false
    property bool opened: false

    anchors.fill: parent
    visible: opened

    Rectangle {
        anchors.fill: parent
        color: "#66000000"

        MouseArea {
            objectName: "closeDrawer"
            anchors.fill: parent
            onClicked: drawer.opened = false
        }
    }
    Item {
        id: place

        x: drawer.atRight ? drawer.width - width : 0
        width: Math.min(drawer.panelWidth, drawer.width - 48)
        height: drawer.height
    }
}
