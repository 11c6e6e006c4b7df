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
        model: row.filters.length // so that the chips stay while a search is typed

        delegate: FilterChip {
            required property int index
            readonly property var filter: row.filters[index]

            objectName: "event-filter-" + filter.key
            selected: filter.selected
            text: Texts.get("event_status_" + filter.key) + " (" + filter.count + ")"
            onClicked: row.filterChosen(filter.key)
        }
    }
    SyncedTextField {
        objectName: "event-search"
        width: 280
        icon: "magnify"
        placeholder: Texts.get("event_search")
        value: row.query
        onEdited: text => row.queryTyped(text)
    }
}
