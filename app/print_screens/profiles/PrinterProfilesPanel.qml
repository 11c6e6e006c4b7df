import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// The printer profiles, each with what can be done with it.
Column {
    id: panel

    required property PrinterProfilesModel model

    spacing: Theme.gap

    RowLayout {
        width: parent.width

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: Texts.get("profiles_title")
            elide: Text.ElideRight
        }
        AppButton {
            objectName: "newProfile"
            kind: AppButton.Outlined
            icon.name: "plus"
            text: Texts.get("profiles_new")
            onClicked: panel.model.create()
        }
    }
    Repeater {
        model: panel.model.papers
        delegate: PaperStockCard {
            required property var modelData

            model: modelData
        }
    }
    PlainCard {
        width: parent.width

        BusySpinner {
            Layout.alignment: Qt.AlignHCenter
            visible: panel.model.loading
        }
        NoteBox {
            visible: !panel.model.loading && list.count === 0
            text: Texts.get("profiles_none")
        }
        LayoutRepeater {
            id: list

            model: panel.model
            delegate: PrinterProfileCard {
                Layout.fillWidth: true
                onTestAsked: panel.model.printTestPage(profileId)
                onCopyAsked: panel.model.duplicate(profileId)
                onEditAsked: panel.model.edit(profileId)
                onRemovalAsked: removal.ask(profileId, name)
            }
        }
    }

    ConfirmDialog {
        id: removal

        property string profileId

        function ask(id: string, name: string) {
            profileId = id;
            message = Texts.get("profile_delete_question", {
                name: name
            });
            open();
        }

        title: Texts.get("profile_delete_title")
        confirmLabel: Texts.get("profile_delete")
        danger: true
        onConfirmed: panel.model.remove(profileId)
    }
    Loader {
        active: panel.model.editor !== null
        sourceComponent: PrinterProfileEditor {
            model: panel.model.editor
            visible: true
            onClosed: panel.model.closeEditor()
        }
    }
}
