import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.PrintScreens
import Kiosk.Ui

// The event's code as a card for the tables: first seen, then printed.
Dialog {
    id: dialog

    required property EventCodePrintModel model

    widest: 480

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: Texts.get("event_code_title")
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("event_code_hint")
            wrapMode: Text.Wrap
        }
        RowLayout {
            visible: dialog.model.templates.length > 0
            spacing: 12

            AppText {
                role: AppText.Label
                text: Texts.get("event_code_templates")
            }
            DropDown {
                objectName: "eventCodeTemplate"
                Layout.fillWidth: true
                enabled: !dialog.model.busy
                model: dialog.model.templates
                currentIndex: dialog.model.chosen
                onActivated: index => dialog.model.chosen = index
            }
        }
        Rectangle {
            Layout.fillWidth: true
            visible: dialog.model.templates.length > 0
            implicitHeight: Math.min(300, dialog.room.height - 360)
            radius: Theme.radius
            color: Theme.page

            PictureView {
                anchors.fill: parent
                anchors.margins: 8
                picture: dialog.model.picture
            }
            BusySpinner {
                anchors.centerIn: parent
                visible: dialog.model.busy
            }
        }
        AppText {
            objectName: "eventCodeProblem"
            Layout.fillWidth: true
            visible: text !== ""
            role: AppText.Secondary
            color: Theme.danger
            text: dialog.model.problem
            wrapMode: Text.Wrap
        }
        RowLayout {
            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: Texts.get("event_code_copies")
            }
            CountStepper {
                objectName: "eventCodeCopies"
                enabled: !dialog.model.busy
                value: dialog.model.copies
                onChanged: copies => dialog.model.copies = copies
            }
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                implicitHeight: 42
                enabled: !dialog.model.busy
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "eventCodeOrder"
                focus: true
                enabled: dialog.model.ready
                icon.name: "printer"
                text: Texts.get("event_code_order")
                onClicked: dialog.model.order()
            }
        }
    }
    Connections {
        target: dialog.model

        function onOrdered(): void {
            dialog.close();
        }
    }
}
