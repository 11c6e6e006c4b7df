import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// The paper with the reference or the painted ground on it, and the boxes for photos and texts.
ColumnLayout {
    id: panel

    required property AiTemplateModel model

    signal referenceAsked

    spacing: 10

    RowLayout {
        spacing: 12

        ColumnLayout {
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Section
                text: panel.model.hasReference ? Texts.get("ai_tpl_canvas") : Texts.get("ai_tpl_preview")
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Secondary
                text: panel.model.hasReference ? Texts.get("ai_tpl_canvas_hint") : Texts.get("ai_tpl_preview_hint")
                wrapMode: Text.Wrap
            }
        }
        OptionSelector {
            objectName: "aiShown"
            visible: panel.model.hasResult
            options: ["reference", "result"]
            labels: ({
                    "reference": Texts.get("ai_tpl_show_reference"),
                    "result": Texts.get("ai_tpl_show_result")
                })
            value: panel.model.showsResult ? "result" : "reference"
            onChosen: option => panel.model.showsResult = option === "result"
        }
    }
    AiEmptyPreview {
        Layout.fillWidth: true
        Layout.fillHeight: true
        visible: !panel.model.hasReference
        model: panel.model
        onReferenceAsked: panel.referenceAsked()
    }
    AiCanvas {
        Layout.fillWidth: true
        Layout.fillHeight: true
        visible: panel.model.hasReference
        model: panel.model
    }
}
