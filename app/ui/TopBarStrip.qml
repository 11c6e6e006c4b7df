import QtQuick

// A row of controls that scrolls sideways when its room is too narrow.
Flickable {
    id: strip

    default property alias content: row.data

    implicitWidth: row.implicitWidth
    implicitHeight: row.implicitHeight
    contentWidth: row.implicitWidth
    boundsBehavior: Flickable.StopAtBounds
    flickableDirection: Flickable.HorizontalFlick
    interactive: contentWidth > width
    clip: true

    Row {
        id: row

        y: (strip.height - height) / 2
        spacing: 6
    }
}
