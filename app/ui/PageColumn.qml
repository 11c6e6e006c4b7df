import QtQuick
import QtQuick.Templates as T

// The body of an operator's page: cards one below the other, scrolling to the window's edge when that is too low.
Flickable {
    id: page

    default property alias content: column.data
    property real widest: Infinity // forms keep their texts near their controls

    contentHeight: column.height
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollHandle {}

    Column {
        id: column

        width: Math.min(page.width, page.widest)
        spacing: Theme.gap
    }
}
