import QtQuick
import QtQuick.Templates as T

// The body of an operator's page: cards one below the other, scrolling to the window's edge when that is too low. The
// handle stands in the page's margin; where the page is clipped, its cards leave room for it.
Flickable {
    id: page

    default property alias content: column.data
    property real widest: Infinity // forms keep their texts near their controls

    contentHeight: column.height
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollHandle {
        id: handle

        transform: Translate {
            x: page.clip ? 0 : handle.width + 4
        }
    }

    Column {
        id: column

        width: Math.min(page.clip ? page.width - 16 : page.width, page.widest)
        spacing: Theme.gap
    }
}
