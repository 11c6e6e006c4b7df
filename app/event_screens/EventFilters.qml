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

        delegate: FilterChip {
            required property var modelData

            objectName: "event-filter-" + modelData.key
            selected: modelData.selected
            text: Texts.get("event_status_" + modelData.key) + " (" + modelData.count + ")"
            onClicked: row.filterChosen(modelData.key)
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
