import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.Gallery

// Thousands of prints. New ones move what is on the screen only at the list's beginning: the list hears what is seen.
GridView {
    id: grid

    required property GalleryList list
    property int widest: 260
    property int gap: 16

    readonly property int columns: Math.max(1, Math.ceil(width / (widest + gap)))
    readonly property real settled: rows.count // so many prints take a tap

    objectName: "prints"
    cellWidth: Math.floor(width / columns)
    clip: true
    reuseItems: true
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollHandle {}
    model: list
    onContentYChanged: list.firstSeen = Math.max(0, Math.floor((contentY - originY) / cellHeight) * columns)

    SettledRows {
        id: rows

        target: grid.list
    }
    Connections {
        target: grid.list

        function onFilterChanged() {
            grid.positionViewAtBeginning();
        }
    }
}
