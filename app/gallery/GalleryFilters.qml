import QtQuick
import Kiosk.Ui
import Kiosk.Gallery

// What the operator narrows the gallery by, beside the event.
WrappingRow {
    id: row

    required property GalleryList list

    signal backfillAsked

    Repeater {
        model: [["all", GalleryList.All], ["printed", GalleryList.PrintedOnly], ["unprinted", GalleryList.UnprintedOnly]]
        delegate: GalleryFilterChip {
            required property var modelData

            objectName: "gallery-" + modelData[0]
            text: Texts.get("gallery_" + modelData[0])
            selected: row.list.printed === modelData[1]
            onClicked: row.list.printed = modelData[1]
        }
    }
    GalleryFilterChip {
        objectName: "gallery-favourites"
        icon.name: "star"
        text: Texts.get("gallery_favorites")
        selected: row.list.favouritesOnly
        onClicked: row.list.favouritesOnly = !row.list.favouritesOnly
    }
    GalleryFilterChip {
        id: backfill

        readonly property bool once: true

        objectName: "gallery-backfill"
        visible: row.list.event !== ""
        icon.name: "printer"
        text: Texts.get("gallery_backfill_print")
        onClicked: row.backfillAsked()

        Hint {
            visible: backfill.hovered
            text: Texts.get("gallery_backfill_desc")
        }
    }
}
