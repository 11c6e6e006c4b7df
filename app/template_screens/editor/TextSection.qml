import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// The selected text, or the number of the photo that a print will carry.
PanelBox {
    id: section

    required property TemplateEditorModel model
    readonly property var element: model.element
    readonly property bool photoNumber: element.isPhotoNumber ?? false

    title: photoNumber ? Texts.get("tpl_number_title") : Texts.get("tpl_text_title")

    AppText {
        Layout.fillWidth: true
        visible: section.photoNumber
        role: AppText.Small
        text: Texts.get("tpl_number_hint")
        wrapMode: Text.Wrap
    }
    SyncedTextField {
        objectName: "textContent"
        Layout.fillWidth: true
        visible: !section.photoNumber
        label: Texts.get("tpl_content")
        value: section.element.text ?? ""
        onEdited: text => section.model.setElement({
            "text": text
        })
    }
    AppText {
        role: AppText.Small
        text: Texts.get("tpl_align")
    }
    RowLayout {
        Layout.fillWidth: true
        spacing: 4

        Repeater {
            model: ["left", "center", "right"]

            delegate: TopBarButton {
                required property string modelData

                objectName: "align-" + modelData
                Layout.fillWidth: true
                Accessible.name: modelData
                icon.name: "format-align-" + modelData
                selected: section.element.textAlign === modelData
                onClicked: section.model.setElement({
                    "textAlign": modelData
                })
            }
        }
    }
    PropertyStepper {
        objectName: "step-fontSize"
        label: Texts.get("tpl_font_size")
        value: section.element.fontSize ?? 14
        suffix: "px"
        minimum: 8
        maximum: 64
        step: 1
        onChanged: value => section.model.setElement({
            "fontSize": value
        })
    }
    FontPicker {
        model: section.model
    }
    ColourRow {
        objectName: "fontColour"
        label: Texts.get("tpl_font_colour")
        value: section.element.fontColor ?? 0xFF111111
        onChanged: value => section.model.setElement({
            "fontColor": value
        })
    }
    PropertySwitch {
        objectName: "bold"
        label: Texts.get("tpl_bold")
        value: section.element.bold ?? false
        onChanged: on => section.model.setElement({
            "bold": on
        })
    }
    PropertySwitch {
        objectName: "italic"
        label: Texts.get("tpl_italic")
        value: section.element.italic ?? false
        onChanged: on => section.model.setElement({
            "italic": on
        })
    }
}
