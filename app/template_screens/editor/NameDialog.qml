import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// Asks for one name.
Dialog {
    id: dialog

    property string title
    property string message
    property string example
    property string confirmLabel: Texts.get("action_confirm")

    signal named(string name)

    function ask(name: string): void {
        field.text = name;
        open();
        field.input.forceActiveFocus();
        field.input.selectAll();
    }
    function take(): void {
        const name = field.text.trim();
        close();
        if (name !== "")
            named(name);
    }

    contentItem: ColumnLayout {
        spacing: 16

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: dialog.title
            wrapMode: Text.Wrap
        }
        InputField {
            id: field

            objectName: "newName"
            Layout.fillWidth: true
            label: dialog.message
            placeholder: dialog.example
            onAccepted: dialog.take()
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "takeName"
                text: dialog.confirmLabel
                onClicked: dialog.take()
            }
        }
    }
}
