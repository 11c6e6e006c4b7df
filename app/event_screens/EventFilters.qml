import QtQuick
import Kiosk.Ui

// Narrows the list by status and by a search text.
WrappingRow {
    id: row

    required property var filters
    required property string query

    signal filterChosen(string key)
    signal queryTyped(string text)

    Repeater {
        model: row.filters

        delegate: Rectangle {
            id: chip

            required property var modelData

            objectName: "event-filter-" + modelData.key
            width: label.implicitWidth + 28
            height: 42
            radius: 21
            color: modelData.selected ? Theme.brand : Theme.surface
            border.color: modelData.selected ? Theme.brand : Theme.outline

            AppText {
                id: label

                anchors.centerIn: parent
                role: AppText.Secondary
                text: Texts.get("event_status_" + chip.modelData.key) + " (" + chip.modelData.count + ")"
                color: chip.modelData.selected ? Theme.brandText : Theme.text
            }
            TapHandler {
                onTapped: row.filterChosen(chip.modelData.key)
            }
        }
    }
    SyncedTextField {
        objectName: "event-search"
        width: 280
        placeholder: Texts.get("event_search")
        value: row.query
        onEdited: text => row.queryTyped(text)
    }
}
