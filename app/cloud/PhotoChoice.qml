import QtQuick
import Kiosk.Ui

// Photos of an album, of which some can be chosen.
FileGrid {
    id: grid

    signal tapped(int row)
    signal seen(int row)

    delegate: FileTile {
        width: grid.cellWidth - 12
        height: grid.cellHeight - 12
        onClicked: grid.tapped(index)
        Component.onCompleted: grid.seen(index)
        GridView.onReused: grid.seen(index)
    }
}
