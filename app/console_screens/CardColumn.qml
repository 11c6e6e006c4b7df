import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

// The cards that the rooms have put on a page, one below the other.
Column {
    id: column

    required property CardList cards

    spacing: Theme.gap

    Repeater {
        model: column.cards.cards
        delegate: Loader {
            required property var modelData

            width: column.width
            Component.onCompleted: setSource(modelData.file, {
                model: modelData.model
            })
        }
    }
}
