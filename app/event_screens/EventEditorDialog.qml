import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.EventScreens

// The facts of one event.
Dialog {
    id: dialog

    required property EventEditorModel model

    widest: 640
    closePolicy: Dialog.CloseOnEscape

    contentItem: ColumnLayout {
        spacing: 18
        Keys.onReturnPressed: dialog.model.save()
        Keys.onEnterPressed: dialog.model.save()

        RowLayout {
            ColumnLayout {
                spacing: 4

                AppText {
                    role: AppText.Heading
                    text: dialog.model.isNew ? Texts.get("event_new_title") : Texts.get("event_edit_title")
                }
                AppText {
                    role: AppText.Secondary
                    text: dialog.model.isNew ? Texts.get("event_new_hint") : Texts.get("event_edit_hint")
                }
            }
            Item {
                Layout.fillWidth: true
            }
            IconButton {
                objectName: "closeEditor"
                icon.name: "close"
                text: Texts.get("action_close")
                onClicked: dialog.close()
            }
        }
        InputField {
            objectName: "eventName"
            Layout.fillWidth: true
            label: Texts.get("event_name")
            placeholder: Texts.get("event_name_example")
            onEdited: text => dialog.model.name = text
            Component.onCompleted: {
                text = dialog.model.name;
                input.forceActiveFocus();
            }
        }
        OptionSelector {
            objectName: "eventType"
            options: [Texts.get("event_type_wedding"), Texts.get("event_type_birthday"), Texts.get("event_type_party"), Texts.get("event_type_business"), Texts.get("event_type_other")]
            value: options[dialog.model.type]
            onChosen: option => dialog.model.type = options.indexOf(option)
        }
        InputField {
            objectName: "eventLocation"
            Layout.fillWidth: true
            label: Texts.get("event_place")
            placeholder: Texts.get("event_place_hint")
            onEdited: text => dialog.model.location = text
            Component.onCompleted: text = dialog.model.location
        }
        GridLayout {
            columns: width < 480 ? 1 : 2
            columnSpacing: 12
            rowSpacing: 10

            DateTimeRow {
                objectName: "eventStart"
                text: Texts.get("event_begin")
                value: dialog.model.start
                onChosen: time => dialog.model.start = time
            }
            DateTimeRow {
                objectName: "eventEnd"
                text: Texts.get("event_end")
                value: dialog.model.end
                onChosen: time => dialog.model.end = time
            }
        }
        ColumnLayout {
            spacing: 4

            InputField {
                objectName: "eventFolder"
                Layout.fillWidth: true
                label: Texts.get("event_folder")
                placeholder: Texts.get("event_folder_empty")
                onEdited: text => dialog.model.folder = text
                Component.onCompleted: text = dialog.model.folder
            }
            AppText {
                role: AppText.Small
                text: Texts.get("event_folder_hint")
            }
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                kind: AppButton.Plain
                enabled: !dialog.model.isSaving
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "saveEvent"
                Layout.preferredWidth: 180
                Layout.preferredHeight: 48
                enabled: dialog.model.canSave || dialog.model.isSaving
                busy: dialog.model.isSaving
                icon.name: "check"
                text: dialog.model.isNew ? Texts.get("event_create_done") : Texts.get("event_edit_done")
                onClicked: dialog.model.save()
            }
        }
    }
}
