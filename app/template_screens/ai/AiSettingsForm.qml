import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// What the AI gets, and what the template will say.
ColumnLayout {
    id: form

    required property AiTemplateModel model

    signal referenceAsked

    spacing: 28
    enabled: !model.locked

    AiFormSection {
        number: "01"
        title: Texts.get("ai_tpl_reference")
        hint: Texts.get("ai_tpl_reference_hint")

        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            text: Texts.get("ai_tpl_promise")
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("ai_tpl_promise_hint")
            wrapMode: Text.Wrap
        }
        WrappingRow {
            AppButton {
                objectName: "ai-upload"
                kind: AppButton.Outlined
                icon.name: "image"
                text: form.model.hasReference ? Texts.get("ai_tpl_other") : Texts.get("ai_tpl_choose")
                onClicked: form.referenceAsked()
            }
            AppButton {
                objectName: "ai-adjust-crop"
                visible: form.model.hasReference
                kind: AppButton.Outlined
                icon.name: "crop"
                text: Texts.get("ai_tpl_crop")
                onClicked: form.model.openCrop()
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: form.model.hasReference ? Texts.get("ai_tpl_loaded") : Texts.get("ai_tpl_kinds")
            wrapMode: Text.Wrap
        }
    }
    AiFormSection {
        number: "02"
        title: Texts.get("ai_tpl_settings")
        hint: Texts.get("ai_tpl_settings_hint")

        SyncedTextField {
            objectName: "ai-name"
            Layout.fillWidth: true
            maximumLength: 80
            label: Texts.get("ai_tpl_name")
            value: form.model.name
            onEdited: text => form.model.name = text
        }
        RowLayout {
            spacing: 12

            ColumnLayout {
                Layout.preferredWidth: 1
                spacing: 6

                AppText {
                    role: AppText.Secondary
                    text: Texts.get("ai_tpl_paper")
                }
                DropDown {
                    objectName: "aiPaper"
                    Layout.fillWidth: true
                    model: form.model.papers
                    currentIndex: form.model.paper
                    onActivated: index => form.model.paper = index
                }
            }
            ColumnLayout {
                Layout.preferredWidth: 1
                spacing: 6

                AppText {
                    role: AppText.Secondary
                    text: Texts.get("ai_tpl_orientation")
                }
                DropDown {
                    objectName: "aiOrientation"
                    Layout.fillWidth: true
                    model: [Texts.get("ai_tpl_portrait"), Texts.get("ai_tpl_landscape")]
                    currentIndex: form.model.landscape ? 1 : 0
                    onActivated: index => form.model.landscape = index === 1
                }
            }
        }
    }
    AiFormSection {
        number: "03"
        title: Texts.get("ai_tpl_design")
        hint: Texts.get("ai_tpl_design_hint")

        MessageField {
            id: description

            function show(): void {
                if (text === form.model.description)
                    return;
                text = form.model.description;
                input.cursorPosition = input.length;
            }

            objectName: "ai-description"
            Layout.fillWidth: true
            fewest: 5
            maximumLength: 2000
            placeholder: Texts.get("ai_tpl_example")
            onEdited: text => form.model.description = text
            Component.onCompleted: show()

            Connections {
                function onTyped() {
                    description.show();
                }

                target: form.model
            }
        }
        WrappingRow {
            spacing: 8

            Repeater {
                model: ["layout", "colours", "plain", "rich", "sharp", "contrast"]

                delegate: FilterChip {
                    required property string modelData
                    readonly property string phrase: Texts.get("ai_tpl_phrase_" + modelData)

                    objectName: "aiPhrase-" + modelData
                    selected: form.model.description.includes(phrase)
                    text: Texts.get("ai_tpl_chip_" + modelData)
                    onClicked: form.model.addPhrase(phrase)
                }
            }
        }
        AppButton {
            objectName: "ai-reset-prompt"
            kind: AppButton.Plain
            icon.name: "backup-restore"
            text: Texts.get("ai_tpl_reset")
            onClicked: form.model.resetDescription()
        }
    }
    AiFormSection {
        number: "04"
        title: Texts.get("ai_tpl_texts")
        hint: Texts.get("ai_tpl_texts_hint")
        hintColour: Theme.success

        SyncedTextField {
            objectName: "ai-names"
            Layout.fillWidth: true
            maximumLength: 200
            label: Texts.get("ai_tpl_names")
            value: form.model.names
            onEdited: text => form.model.names = text
        }
        SyncedTextField {
            objectName: "ai-date"
            Layout.fillWidth: true
            maximumLength: 80
            label: Texts.get("ai_tpl_date")
            value: form.model.date
            onEdited: text => form.model.date = text
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("ai_tpl_texts_note")
            wrapMode: Text.Wrap
        }
    }
}
