import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// Asks for the name of one more thing to bring along.
Dialog {
    id: dialog

    signal entered(string name)

    function ask(): void {
        field.text = "";
        open();
        field.input.forceActiveFocus();
    }
    function take(): void {
        const name = field.text.trim();
        close();
        if (name !== "")
            entered(name);
    }

    contentItem: ColumnLayout {
        spacing: 16

        AppText {
            role: AppText.Section
            text: Texts.get("event_equipment_add")
        }
        InputField {
            id: field

            objectName: "equipmentName"
            Layout.fillWidth: true
            placeholder: Texts.get("event_equipment_example")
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
                objectName: "takeEquipment"
                text: Texts.get("event_equipment_take")
                onClicked: dialog.take()
            }
        }
    }
}
