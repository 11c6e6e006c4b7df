import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// How many sheets there are, or came in addition.
Dialog {
    id: dialog

    required property PaperStockModel model

    property bool isAddition: false
    property string media // as it was chosen then: a reading of the printer may choose another meanwhile

    function ask(addition: bool) {
        isAddition = addition;
        media = model.chosen;
        field.problem = "";
        field.text = addition || model.remaining < 0 ? "" : model.remaining;
        open();
        field.input.forceActiveFocus();
        field.input.selectAll();
    }
    function save() {
        const valid = /^\d+$/.test(field.text) && Number(field.text) >= (isAddition ? 1 : 0);
        field.problem = valid ? "" : isAddition ? Texts.get("stock_add_invalid") : Texts.get("stock_calibrate_invalid");
        if (!valid)
            return;
        close();
        if (isAddition)
            model.add(media, Number(field.text));
        else
            model.calibrate(media, Number(field.text));
    }

    widest: 378

    contentItem: ColumnLayout {
        spacing: 14

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: dialog.isAddition ? Texts.get("stock_add_title") : Texts.get("stock_calibrate_title")
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: dialog.model.printerName + "\n" + Texts.get("stock_unit", {
                media: dialog.media.replace(/x/g, "×")
            })
            wrapMode: Text.Wrap
        }
        InputField {
            id: field

            objectName: "paper-balance"
            Layout.fillWidth: true
            label: dialog.isAddition ? Texts.get("stock_add_label") : Texts.get("stock_calibrate_label")
            maximumLength: 6
            inputMethodHints: Qt.ImhDigitsOnly
            onAccepted: dialog.save()
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("stock_hint")
            wrapMode: Text.Wrap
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
                objectName: "savePaper"
                text: Texts.get("action_save")
                onClicked: dialog.save()
            }
        }
    }
}
