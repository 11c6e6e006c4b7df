import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.EventScreens

// What the event costs, and what the operator must bring along.
FormPart {
    id: section

    required property EventEditorModel model

    label: Texts.get("event_money")
    spacing: 10

    component AmountField: InputField {
        Layout.fillWidth: true
        implicitWidth: 60
        placeholder: "0.00"
        inputMethodHints: Qt.ImhFormattedNumbersOnly
        problem: section.model.isAmount(text) ? "" : Texts.get("event_amount_problem")
    }

    RowLayout {
        spacing: 12

        AmountField {
            objectName: "eventDeposit"
            Layout.alignment: Qt.AlignTop
            label: Texts.get("event_deposit")
            onEdited: text => section.model.draft.deposit = text
            Component.onCompleted: text = section.model.draft.deposit
        }
        AmountField {
            objectName: "eventBalance"
            Layout.alignment: Qt.AlignTop
            label: Texts.get("event_balance")
            onEdited: text => section.model.draft.balance = text
            Component.onCompleted: text = section.model.draft.balance
        }
        AmountField {
            objectName: "eventPending"
            Layout.alignment: Qt.AlignTop
            label: Texts.get("event_pending")
            onEdited: text => section.model.draft.pending = text
            Component.onCompleted: text = section.model.draft.pending
        }
    }
    InputField {
        objectName: "eventAmountNote"
        Layout.fillWidth: true
        placeholder: Texts.get("event_amount_note")
        onEdited: text => section.model.draft.amountNote = text
        Component.onCompleted: text = section.model.draft.amountNote
    }
    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("event_equipment")
        }
        AppButton {
            objectName: "addEquipment"
            kind: AppButton.Plain
            icon.name: "plus"
            text: Texts.get("event_equipment_add")
            onClicked: equipmentDialog.ask()
        }
    }
    WrappingRow {
        visible: section.model.draft.equipment.length > 0
        spacing: 8

        Repeater {
            model: section.model.draft.equipment

            delegate: Rectangle {
                id: chip

                required property string modelData

                width: Math.min(name.implicitWidth + 52, section.width)
                height: 40
                radius: 20
                color: Theme.brandTint

                AppText {
                    id: name

                    x: 14
                    anchors.verticalCenter: parent.verticalCenter
                    width: chip.width - 52
                    role: AppText.Secondary
                    color: Theme.text
                    text: chip.modelData
                    elide: Text.ElideRight
                }
                IconButton {
                    objectName: "remove-" + chip.modelData
                    once: true
                    anchors.right: parent.right
                    anchors.verticalCenter: parent.verticalCenter
                    implicitWidth: 40
                    icon.name: "close"
                    text: Texts.get("event_equipment_remove")
                    onClicked: section.model.draft.equipment = section.model.draft.equipment.filter(name => name !== chip.modelData)
                }
            }
        }
    }
    NoteBox {
        visible: section.model.draft.equipment.length === 0
        text: Texts.get("event_equipment_none")
    }
    InputField {
        objectName: "eventEquipmentNote"
        Layout.fillWidth: true
        placeholder: Texts.get("event_equipment_note")
        onEdited: text => section.model.draft.equipmentNote = text
        Component.onCompleted: text = section.model.draft.equipmentNote
    }
    EquipmentAddDialog {
        id: equipmentDialog

        onEntered: name => {
            if (!section.model.draft.equipment.includes(name))
                section.model.draft.equipment = section.model.draft.equipment.concat([name]);
        }
    }
}
