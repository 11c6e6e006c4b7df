import QtQuick
import Kiosk.Ui

// Photos of an album, of which some can be chosen.
FileGrid {
    id: grid

    signal tapped(int row)
    signal seen(int row)

    SettledRows {
        id: settled

        target: grid.model
    }

    delegate: FileTile {
        width: grid.cellWidth - 12
        height: grid.cellHeight - 12
        enabled: index < settled.count
        onClicked: grid.tapped(index)
        Component.onCompleted: grid.seen(index)
        GridView.onReused: grid.seen(index)
    }
}
