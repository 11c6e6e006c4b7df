import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// Where the selected element lies, how large it is and how it is turned.
PanelBox {
    id: section

    required property TemplateEditorModel model
    readonly property var element: model.element
    readonly property bool picture: element.type === "image"

    function rounded(value): real {
        return Math.round((value ?? 0) * 100) / 100;
    }

    component Step: PropertyStepper {
        id: stepper

        required property string field

        objectName: "step-" + field
        value: section.rounded(section.element[field])
        onChanged: value => section.model.setElement({
            [stepper.field]: value
        })
    }

    title: Texts.get("tpl_geometry")

    Step {
        field: "x"
        label: "X"
    }
    Step {
        field: "y"
        label: "Y"
    }
    Step {
        visible: !section.picture
        field: "w"
        label: Texts.get("tpl_element_width")
        minimum: 0.05
    }
    Step {
        visible: !section.picture
        field: "h"
        label: Texts.get("tpl_element_height")
        minimum: 0.05
    }
    Loader {
        Layout.fillWidth: true
        active: section.picture
        visible: active
        sourceComponent: ImageScalePanel {
            model: section.model
        }
    }
    Step {
        field: "rotation"
        label: Texts.get("tpl_rotation")
        value: section.element.rotation ?? 0
        suffix: "°"
        minimum: -180
        maximum: 180
        step: 1
    }
}
