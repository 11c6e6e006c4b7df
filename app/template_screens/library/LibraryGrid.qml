import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// The folders, and below them the templates that lie in none.
GridView {
    id: grid

    required property TemplateLibraryModel library
    readonly property real cardWidth: cellWidth - 16

    function showTop(): void { // also without a card
        contentY = originY;
    }

    objectName: "templates"
    Layout.rightMargin: -16 // each cell ends with its gap
    cellWidth: Math.floor(width / 3)
    cellHeight: Math.floor(cardWidth / 0.75) + 16
    clip: true
    reuseItems: true
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollHandle {}
    model: library.cards
    delegate: TemplateCard {
        width: grid.cardWidth
        height: grid.cellHeight - 16
        selecting: grid.library.selecting
        onTapped: grid.library.tap(card.id)
        onOpened: grid.library.edit(card.id)
        onFavouriteAsked: favourite => grid.library.setFavourite(card.id, favourite)
    }
    header: Column {
        width: grid.width
        visible: grid.library.folder === ""
        height: visible ? implicitHeight : 0
        onHeightChanged: Qt.callLater(grid.showTop) // its folders have come or gone

        Flow {
            width: parent.width

            Repeater {
                model: grid.library.folder === "" ? grid.library.folders : []

                delegate: Item {
                    id: cell

                    required property var modelData

                    width: grid.cellWidth
                    height: grid.cellHeight

                    TemplateFolderCard {
                        width: grid.cardWidth
                        height: grid.cellHeight - 16
                        folder: cell.modelData
                        showsSeries: grid.library.series === ""
                        onClicked: grid.library.openFolder(folder.series, folder.name)
                    }
                }
            }
        }
        UngroupedBar {
            width: parent.width - 16
            height: 64
            bottomInset: 16
            visible: grid.library.folders.length > 0 && grid.library.counts.ungrouped > 0
            count: grid.library.counts.ungrouped
            unfolded: grid.library.unfolded
            onClicked: grid.library.unfolded = !grid.library.unfolded
        }
    }
}
