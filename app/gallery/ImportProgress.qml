import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Gallery

// How far an import is, from the moment when its photos are chosen; nothing while there is none.
RowLayout {
    id: row

    required property ImportModel model

    visible: model.reading > 0 || model.total > 0
    spacing: 12

    BusySpinner {
        visible: row.model.reading > 0
        size: 20
    }
    AppText {
        objectName: "importReading"
        Layout.fillWidth: row.model.total === 0
        visible: row.model.reading > 0
        role: AppText.Secondary
        text: Texts.get("import_reading", {
            count: row.model.reading
        })
    }
    ProgressLine {
        Layout.fillWidth: true
        visible: row.model.total > 0
        value: row.model.done / Math.max(1, row.model.total)
    }
    AppText {
        objectName: "importProgress"
        visible: row.model.total > 0
        role: AppText.Secondary
        text: Texts.get("import_progress", {
            done: row.model.done,
            total: row.model.total
        })
    }
}
