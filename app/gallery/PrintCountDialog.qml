import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// Corrects how often a photo was printed.
Dialog {
    id: dialog

    property string path
    property string title

    signal chosen(string path, string count)

    function ask(path: string, title: string, prints: int) {
        dialog.path = path;
        dialog.title = title;
        field.text = prints;
        open();
        field.input.selectAll();
        field.input.forceActiveFocus();
    }
    function choose(count: string) {
        close();
        chosen(path, count);
    }

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            role: AppText.Section
            text: Texts.get("gallery_set_print_count")
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("action_edit") + "：" + dialog.title
            elide: Text.ElideRight
        }
        InputField {
            id: field

            objectName: "printCount"
            Layout.fillWidth: true
            placeholder: Texts.get("gallery_print_count_hint")
            inputMethodHints: Qt.ImhDigitsOnly
            maximumLength: 6
            onAccepted: dialog.choose(text)
        }
        RowLayout {
            Layout.topMargin: 8
            spacing: 10

            AppButton {
                objectName: "clearPrintCount"
                kind: AppButton.Plain
                text: Texts.get("gallery_clear")
                onClicked: dialog.choose("0")
            }
            Item {
                Layout.fillWidth: true
            }
            AppButton {
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "savePrintCount"
                text: Texts.get("action_confirm")
                onClicked: dialog.choose(field.text)
            }
        }
    }
}
