import QtQuick
import Kiosk.Gallery

// The dialog for a print whose styles are being changed.
Loader {
    id: editor

    required property StyleEditModel model

    active: model.effect !== null
    sourceComponent: AiEffectDialog {
        model: editor.model.effect
        visible: true
        onClosed: editor.model.close()
    }
}
