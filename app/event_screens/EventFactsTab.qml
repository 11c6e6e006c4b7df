import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.EventScreens

// The facts of the event at the left, its templates at the right.
Item {
    id: tab

    required property EventEditorModel model

    readonly property real share: width > 900 ? 5 / 11 : 6 / 11

    PageColumn {
        x: 24
        y: 16
        width: tab.share * parent.width - 28
        widest: width - 20
        height: parent.height - y
        clip: true

        ColumnLayout {
            width: parent.width
            spacing: 18

            ColumnLayout {
                spacing: 4

                AppText {
                    role: AppText.Heading
                    text: tab.model.isNew ? Texts.get("event_new_title") : Texts.get("event_edit_title")
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Secondary
                    text: tab.model.isNew ? Texts.get("event_new_hint") : Texts.get("event_edit_hint")
                    wrapMode: Text.Wrap
                }
            }
            InputField {
                objectName: "eventName"
                Layout.fillWidth: true
                label: Texts.get("event_name")
                placeholder: Texts.get("event_name_example")
                onEdited: text => tab.model.draft.name = text
                Component.onCompleted: {
                    text = tab.model.draft.name;
                    input.forceActiveFocus();
                }
            }
            ColumnLayout {
                spacing: 6

                AppText {
                    role: AppText.Secondary
                    text: Texts.get("event_type")
                }
                OptionSelector {
                    objectName: "eventType"
                    options: ["wedding", "birthday", "party", "business", "other"]
                    labels: ({
                            wedding: Texts.get("event_type_wedding"),
                            birthday: Texts.get("event_type_birthday"),
                            party: Texts.get("event_type_party"),
                            business: Texts.get("event_type_business"),
                            other: Texts.get("event_type_other")
                        })
                    value: tab.model.draft.type
                    onChosen: type => tab.model.draft.type = type
                }
            }
            InputField {
                objectName: "eventLocation"
                Layout.fillWidth: true
                label: Texts.get("event_place")
                placeholder: Texts.get("event_place_hint")
                onEdited: text => tab.model.draft.location = text
                Component.onCompleted: text = tab.model.draft.location
            }
            ColumnLayout {
                spacing: 10

                AppText {
                    role: AppText.Secondary
                    text: Texts.get("event_when")
                }
                DateTimeRow {
                    objectName: "eventStart"
                    text: Texts.get("event_begin")
                    value: tab.model.draft.start
                    onChosen: time => tab.model.draft.start = time
                }
                DateTimeRow {
                    objectName: "eventEnd"
                    text: Texts.get("event_end")
                    value: tab.model.draft.end
                    onChosen: time => tab.model.draft.end = time
                }
            }
            MoneySection {
                Layout.fillWidth: true
                model: tab.model
            }
            ColumnLayout {
                spacing: 4

                InputField {
                    objectName: "eventFolder"
                    Layout.fillWidth: true
                    label: Texts.get("event_folder")
                    placeholder: Texts.get("event_folder_empty")
                    onEdited: text => tab.model.draft.folder = text
                    Component.onCompleted: text = tab.model.draft.folder
                }
                AppText {
                    Layout.fillWidth: true
                    Layout.bottomMargin: 16
                    role: AppText.Small
                    text: Texts.get("event_folder_hint")
                    wrapMode: Text.Wrap
                }
            }
        }
    }
    EventTemplates {
        x: tab.share * parent.width
        width: parent.width - x
        height: parent.height
        model: tab.model
    }
}
