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
                text: chip.modelData.text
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
        placeholder: "搜索活动名称 / 日期 / 地点"
        value: row.query
        onEdited: text => row.queryTyped(text)
    }
}
