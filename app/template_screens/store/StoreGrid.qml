import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// Folders and templates of the cloud, three in a row.
ListView {
    id: grid

    required property TemplateStoreModel store
    property bool editable: false

    // Beside the handle. Cards less than nothing high, before the page has its size, would open the list at its end.
    readonly property real cardWidth: Math.max(0, Math.floor((width - 14 - 32) / 3))
    readonly property real cardHeight: Math.floor(cardWidth / 0.75)

    signal editAsked(string templateId, string name)

    clip: true
    cacheBuffer: 0 // what isn't seen loads nothing
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollHandle {}
    delegate: Item {
        id: row

        required property int kind
        required property var cells

        width: grid.width
        height: kind === StoreRows.Ungrouped ? 64 : grid.cardHeight + 16

        Repeater {
            model: row.cells.length

            delegate: Loader {
                required property int index
                readonly property var cell: row.cells[index]

                x: index * (grid.cardWidth + 16)
                width: grid.cardWidth
                height: grid.cardHeight
                asynchronous: true // scrolling never waits for a row to be made
                sourceComponent: row.kind === StoreRows.Folders ? folderCard : templateCard
            }
        }
        Loader {
            width: 3 * grid.cardWidth + 32
            height: 48
            active: row.kind === StoreRows.Ungrouped
            sourceComponent: UngroupedBar {
                count: grid.store.ungrouped
                unfolded: grid.store.unfolded
                onClicked: grid.store.unfolded = !grid.store.unfolded
            }
        }
    }

    Component {
        id: folderCard

        TemplateFolderCard {
            readonly property var place: parent

            folder: place.cell
            showsSeries: grid.store.series === ""
            countAtLeft: true
            thumbnail: BundlePicture {
                readonly property var place: parent

                store: grid.store
                templateId: place.modelData.id
                urgency: place.modelData.top ? BundleView.TopOfFolder : BundleView.Seen
                spinner: 20
                failedSize: 28
            }
            onClicked: grid.store.openFolder(folder.series, folder.name)
        }
    }
    Component {
        id: templateCard

        StoreTemplateCard {
            readonly property var place: parent

            store: grid.store
            card: place.cell
            opens: grid.editable
            onOpened: grid.editAsked(card.id, card.name)
        }
    }
}
