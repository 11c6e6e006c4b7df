import QtQuick
import Kiosk.Ui

// The cards that the rooms have put on a page, one below the other.
Column {
    id: column

    required property var cards // of a CardList
    property int atOnce: cards.length // the others come while the page is seen already

    spacing: Theme.gap

    Repeater {
        model: column.cards
        delegate: Loader {
            required property var modelData
            required property int index

            asynchronous: index >= column.atOnce
            width: column.width
            Component.onCompleted: setSource(modelData.file, modelData.model ? {
                model: modelData.model
            } : {})
        }
    }
}
