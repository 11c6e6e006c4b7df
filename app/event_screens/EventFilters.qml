import QtQuick
import QtQuick.Templates as T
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

        delegate: T.AbstractButton {
            id: chip

            required property var modelData

            objectName: "event-filter-" + modelData.key
            implicitWidth: implicitContentWidth + 28
            implicitHeight: 42
            onClicked: row.filterChosen(modelData.key)

            background: Rectangle {
                radius: 21
                color: chip.modelData.selected || chip.down ? Theme.brandTint : Theme.surface
                border.width: chip.visualFocus ? 2 : 1
                border.color: chip.visualFocus ? Theme.brandDark : chip.modelData.selected ? Theme.brand : Theme.outline
            }
            contentItem: AppText {
                horizontalAlignment: Text.AlignHCenter
                verticalAlignment: Text.AlignVCenter
                role: AppText.Secondary
                text: Texts.get("event_status_" + chip.modelData.key) + " (" + chip.modelData.count + ")"
                color: chip.modelData.selected ? Theme.brandDark : Theme.text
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
