import QtQuick

// A small fact beside a page's title; with `tappable` it is a button too.
Rectangle {
    id: chip

    property string icon
    property color iconColour: Theme.brand
    property string label
    property bool tappable: false

    signal tapped

    implicitWidth: row.implicitWidth + 20
    implicitHeight: 42 // as the buttons beside it
    radius: Theme.radius
    color: Theme.track

    HoverHandler {
        enabled: chip.tappable
        cursorShape: Qt.PointingHandCursor
    }
    TapHandler {
        enabled: chip.tappable
        onTapped: chip.tapped()
    }
    Row {
        id: row

        anchors.centerIn: parent
        spacing: 6

        Icon {
            anchors.verticalCenter: parent.verticalCenter
            visible: chip.icon !== ""
            name: chip.icon
            size: 14
            color: chip.iconColour
        }
        Text {
            anchors.verticalCenter: parent.verticalCenter
            text: chip.label
            textFormat: Text.PlainText
            font.pixelSize: 12
            font.weight: Font.DemiBold
            color: Theme.text
        }
    }
}
