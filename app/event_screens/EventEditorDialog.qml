import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.EventScreens

// All that the operator decides about one event, a tab for each subject. A tap beside it costs nothing that was typed.
Dialog {
    id: dialog

    required property EventEditorModel model
    property int tab: 0

    readonly property var tabs: model.tabs

    function showTab(): void {
        page.setSource(tabs[tab].page, {
            model: model
        });
    }

    widest: 1040
    height: Math.min(780, room.height)
    padding: 0
    closePolicy: Dialog.NoAutoClose
    onTabChanged: showTab()
    Component.onCompleted: showTab()

    contentItem: ColumnLayout {
        spacing: 0
        Keys.onReturnPressed: dialog.model.save()
        Keys.onEnterPressed: dialog.model.save()

        RowLayout {
            Layout.leftMargin: 24
            Layout.rightMargin: 12
            Layout.topMargin: 8

            TabStrip {
                objectName: "editorTab"
                Layout.fillWidth: true
                implicitHeight: 48
                tabs: dialog.tabs.map(tab => Texts.get(tab.title))
                icons: dialog.tabs.map(tab => tab.icon)
                current: dialog.tab
                onChosen: index => dialog.tab = index
            }
            IconButton {
                objectName: "closeEditor"
                icon.name: "close"
                text: Texts.get("action_close")
                onClicked: dialog.close()
            }
        }
        Loader {
            id: page

            Layout.fillWidth: true
            Layout.fillHeight: true
        }
        Line {}
        RowLayout {
            Layout.margins: 16
            Layout.leftMargin: 24
            spacing: 10

            AppText {
                readonly property int count: dialog.model.draft.templateIds.length

                Layout.fillWidth: true
                role: AppText.Small
                color: count === 0 ? Theme.danger : Theme.textSecondary
                text: count === 0 ? Texts.get("event_templates_missing") : Texts.get("event_templates_chosen", {
                    count: count
                })
                wrapMode: Text.Wrap
            }
            AppButton {
                objectName: "cancelEditor"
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
