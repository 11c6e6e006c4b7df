import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

Rectangle {
    id: bar

    required property AiTemplateModel model

    implicitHeight: 68
    color: Theme.surface

    RowLayout {
        anchors.fill: parent
        anchors.leftMargin: 12
        anchors.rightMargin: Theme.gap
        spacing: 10

        BackButton {
            onClicked: bar.model.goBack()
        }
        ColumnLayout {
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Section
                text: Texts.get("ai_tpl_title")
                elide: Text.ElideRight
            }
            AppText {
                role: AppText.Small
                text: "AI TEMPLATE STUDIO"
            }
        }
        AppButton {
            objectName: "ai-save"
            busy: bar.model.saving
            enabled: bar.model.hasResult && (!bar.model.busy || busy)
            icon.name: "check"
            text: Texts.get("ai_tpl_save")
            onClicked: bar.model.save()
        }
    }
    Line {
        anchors.bottom: parent.bottom
    }
}
