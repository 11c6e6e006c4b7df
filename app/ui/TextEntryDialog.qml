import QtQuick
import QtQuick.Layouts

// Asks for one line of text, such as a name. `entered` comes with it, without blanks at its ends and never empty.
Dialog {
    id: dialog

    property string title
    property string hint
    property string confirmLabel: Texts.get("action_save")

    signal entered(string text)

    function ask(text: string) {
        field.text = text;
        open();
        field.input.selectAll();
    }

    function confirm() {
        const text = field.text.trim();
        if (text === "")
            return;
        close();
        entered(text);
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

            objectName: "textEntry"
            Layout.fillWidth: true
            focus: true
            placeholder: dialog.hint
            maximumLength: 60
            input.focus: true
            onAccepted: dialog.confirm()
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
                objectName: "textEntryConfirm"
                enabled: field.text.trim() !== ""
                text: dialog.confirmLabel
                onClicked: dialog.confirm()
            }
        }
    }
}
