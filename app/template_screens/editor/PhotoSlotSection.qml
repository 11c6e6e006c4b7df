import QtQuick
import QtQuick.Layouts
import Kiosk.AiStyles
import Kiosk.TemplateScreens
import Kiosk.Ui

// Which photo of the session fills the selected place.
PanelBox {
    id: section

    required property TemplateEditorModel model
    readonly property string style: AiStyles.all.includes(model.element.aiStyle) ? model.element.aiStyle : "none"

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
    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("ai_styles_of_frame")
        }
        AppButton {
            objectName: "frameStyleButton"
            implicitHeight: 34
            kind: AppButton.Outlined
            icon.name: "auto-fix"
            text: Texts.get("ai_style_" + (section.style === "none" ? "off" : section.style))
            onClicked: (styles.make() as AiStylePicker).ask(section.style)
        }
    }
    DialogOnDemand {
        id: styles

        sourceComponent: AiStylePicker {
            title: Texts.get("ai_styles_of_frame")
            hint: Texts.get("ai_styles_of_frame_hint")
            onChosen: style => section.model.setElement({
                "aiStyle": style === "none" ? null : style
            })
        }
    }
    NoteBox {
        text: Texts.get("tpl_slot_hint")
    }
}
