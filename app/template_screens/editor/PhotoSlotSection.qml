import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// Which photo of the session fills the selected place.
PanelBox {
    id: section

    required property TemplateEditorModel model

    title: Texts.get("tpl_slot_title")

    PropertyStepper {
        objectName: "step-slot"
        label: Texts.get("tpl_slot_index")
        value: (section.model.element.slotIndex ?? 0) + 1
        minimum: 1
        maximum: 32
        step: 1
        onChanged: value => section.model.setElement({
            "slotIndex": Math.round(value) - 1
        })
    }
    NoteBox {
        text: Texts.get("tpl_slot_hint")
    }
}
