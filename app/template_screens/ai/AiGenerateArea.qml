import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// The one button that costs money, and what goes on with a job that was paid for.
Item {
    id: area

    required property AiTemplateModel model

    signal referenceAsked

    implicitHeight: column.implicitHeight + 32

    ColumnLayout {
        id: column

        anchors.fill: parent
        anchors.margins: 16
        spacing: 8

        AppButton {
            readonly property AiTemplateModel model: area.model

            objectName: "ai-generate"
            Layout.fillWidth: true
            implicitHeight: 48
            kind: model.hasResult ? AppButton.Outlined : AppButton.Filled // anew costs again: saving leads now
            busy: model.generating
            enabled: busy || !model.busy
            icon.name: model.hasReference ? "auto-fix" : "image"
            text: busy ? Texts.get("ai_tpl_generating") : model.pending ? Texts.get("ai_tpl_go_on") : !model.hasReference ? Texts.get("ai_tpl_first") : model.hasResult ? Texts.get("ai_tpl_again") : Texts.get("ai_tpl_generate")
            onClicked: {
                if (model.hasReference)
                    model.generate();
                else
                    area.referenceAsked();
            }
        }
        AppButton {
            objectName: "aiResume"
            Layout.fillWidth: true
            visible: area.model.canResume
            enabled: !area.model.busy
            kind: AppButton.Outlined
            text: Texts.get("ai_tpl_resume")
            onClicked: area.model.resume()
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("ai_tpl_cost")
            wrapMode: Text.Wrap
        }
    }
}
