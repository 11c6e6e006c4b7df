import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// Photos of an album, of which some can be chosen.
GridView {
    id: grid

    readonly property int columns: Math.max(2, Math.floor(width / 180))

    signal tapped(int row)
    signal seen(int row)

    cellWidth: Math.floor(width / columns)
    cellHeight: Math.round(cellWidth * 0.75) + 40
    clip: true
    reuseItems: true
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollHandle {}
    delegate: FileTile {
        width: grid.cellWidth - 12
        height: grid.cellHeight - 12
        onClicked: grid.tapped(index)
        Component.onCompleted: grid.seen(index)
        GridView.onReused: grid.seen(index)
    }
}
