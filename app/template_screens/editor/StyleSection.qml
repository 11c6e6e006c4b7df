import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// How the selected element looks, whatever it is.
PanelBox {
    id: section

    required property TemplateEditorModel model
    readonly property var element: model.element

    title: Texts.get("tpl_style")

    PropertyStepper {
        objectName: "step-opacity"
        label: Texts.get("tpl_opacity")
        value: section.element.opacity ?? 1
        minimum: 0.1
        step: 0.05
        onChanged: value => section.model.setElement({
            "opacity": value
        })
    }
    PropertyStepper {
        objectName: "step-radius"
        label: Texts.get("tpl_radius")
        value: section.element.radius ?? 0
        suffix: "px"
        maximum: 60
        step: 1
        onChanged: value => section.model.setElement({
            "radius": value
        })
    }
    PropertyStepper {
        objectName: "step-border"
        label: Texts.get("tpl_border")
        value: section.element.borderWidth ?? 0
        suffix: "px"
        maximum: 10
        step: 0.5
        onChanged: value => section.model.setElement({
            "borderWidth": value
        })
    }
    ColourRow {
        objectName: "fill"
        label: Texts.get("tpl_fill")
        value: section.element.color ?? 0
        onChanged: value => section.model.setElement({
            "color": value
        })
    }
    Loader {
        Layout.fillWidth: true
        active: typeof section.element.borderColor === "number"
        visible: active
        sourceComponent: ColourRow {
            objectName: "border"
            label: Texts.get("tpl_border_colour")
            value: section.element.borderColor ?? 0
            onChanged: value => section.model.setElement({
                "borderColor": value
            })
        }
    }
}
