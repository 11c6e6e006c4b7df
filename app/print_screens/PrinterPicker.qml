import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.PrintScreens

// Opens while its model asks for a printer.
Dialog {
    id: dialog

    required property PrinterPickerModel model

    widest: 468
    visible: model.asking
    onClosed: model.cancel()

    contentItem: ColumnLayout {
        spacing: 16

        AppText {
            role: AppText.Section
            text: Texts.get("printer_picker_title")
        }
        AppText {
            Layout.fillWidth: true
            visible: text !== ""
            role: AppText.Secondary
            text: dialog.model.message ? Texts.get(dialog.model.message) : ""
            wrapMode: Text.Wrap
        }
        ListView {
            id: list

            Layout.fillWidth: true
            Layout.preferredHeight: Math.min(contentHeight, dialog.room.height - 240)
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            spacing: 8
            model: dialog.model.entries
            T.ScrollBar.vertical: ScrollHandle {}

            delegate: ChoiceRow {
                required property var modelData
                required property int index

                objectName: "printer-picker-" + index
                width: list.width
                text: modelData.name
                details: modelData.details
                selected: index === dialog.model.chosen
                onClicked: dialog.model.chosen = index
            }
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.model.cancel()
            }
            AppButton {
                objectName: "printer-picker-confirm"
                focus: true
                icon.name: "printer"
                text: Texts.get("print_action")
                onClicked: dialog.model.confirm()
            }
        }
    }
}
