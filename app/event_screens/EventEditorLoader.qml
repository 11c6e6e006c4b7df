import QtQuick
import Kiosk.EventScreens

// The editor's dialog, as long as one is open.
Loader {
    id: loader

    required property EventEditing editing

    active: editing.editor !== null
    sourceComponent: EventEditorDialog {
        objectName: "eventEditor"
        model: loader.editing.editor
        visible: true
        onClosed: loader.editing.close()
    }
}
