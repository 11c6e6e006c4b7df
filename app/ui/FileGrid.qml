import QtQuick
import QtQuick.Templates as T

// FileTiles, as many side by side as there is room for. Each leaves 12 pixels of its cell free.
GridView {
    readonly property int columns: Math.max(2, Math.floor(width / 180))

    cellWidth: Math.floor(width / columns)
    cellHeight: Math.round(cellWidth * 0.75) + 40
    clip: true
    reuseItems: true
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollHandle {}
}
