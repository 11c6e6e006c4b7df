import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Gallery

// How far an import is; nothing while none runs.
RowLayout {
    id: row

    required property ImportModel model

    visible: model.total > 0
    spacing: 12

    ProgressLine {
        Layout.fillWidth: true
        value: row.model.done / Math.max(1, row.model.total)
    }
    AppText {
        objectName: "importProgress"
        role: AppText.Secondary
        text: Texts.get("import_progress", {
            done: row.model.done,
            total: row.model.total
        })
    }
}
