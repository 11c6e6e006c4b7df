import QtQuick

// The body of an operator's page: cards one below the other, scrolling when the window is too low.
Flickable {
    id: page

    default property alias content: column.data
    property int margin: 0 // the console's frame has its own

    contentHeight: column.height + 2 * margin
    boundsBehavior: Flickable.StopAtBounds
    clip: true

    Column {
        id: column

        x: page.margin
        y: page.margin
        width: page.width - 2 * page.margin
        spacing: Theme.gap
    }
}
