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
            FormPart {
                label: Texts.get("event_name")
                isRequired: true

                InputField {
                    objectName: "eventName"
                    Layout.fillWidth: true
                    placeholder: Texts.get("event_name_example")
                    onEdited: text => tab.model.draft.name = text
                    Component.onCompleted: {
                        input.forceActiveFocus();
                        text = tab.model.draft.name;
                    }
                }
            }
            FormPart {
                label: Texts.get("event_type")

                WrappingRow {
                    spacing: 8

                    Repeater {
                        model: ["wedding", "birthday", "party", "business", "other"]

                        delegate: FilterChip {
                            required property string modelData

                            objectName: "eventType-" + modelData
                            selected: tab.model.draft.type === modelData
                            text: Texts.get("event_type_" + modelData)
                            onClicked: tab.model.draft.type = modelData
                        }
                    }
                }
            }
            FormPart {
                label: Texts.get("event_place")

                InputField {
                    objectName: "eventLocation"
                    Layout.fillWidth: true
                    icon: "map-marker"
                    placeholder: Texts.get("event_place_hint")
                    onEdited: text => tab.model.draft.location = text
                    Component.onCompleted: text = tab.model.draft.location
                }
            }
            FormPart {
                label: Texts.get("event_when")
                spacing: 10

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
                model: tab.model
            }
            FormPart {
                label: Texts.get("event_folder")
                isOptional: true

                InputField {
                    objectName: "eventFolder"
                    Layout.fillWidth: true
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
