import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// One copy of the template that is being edited.
Dialog {
    id: dialog

    required property TemplateTestPrintModel model

    widest: 488

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            role: AppText.Section
            text: Texts.get("test_title")
        }
        Image {
            Layout.fillWidth: true
            Layout.preferredHeight: 210
            asynchronous: true
            fillMode: Image.PreserveAspectFit
            source: dialog.model.picture
            sourceSize.width: width * Screen.devicePixelRatio
            sourceSize.height: height * Screen.devicePixelRatio
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            text: Texts.get("test_size", {
                width: dialog.model.sizeMm.width.toFixed(1),
                height: dialog.model.sizeMm.height.toFixed(1),
                orientation: dialog.model.sizeMm.width > dialog.model.sizeMm.height ? Texts.get("orientation_4") : Texts.get("orientation_3")
            })
        }
        AppText {
            role: AppText.Small
            text: Texts.get("test_printer")
        }
        DropDown {
            objectName: "test-printer"
            Layout.fillWidth: true
            model: dialog.model.printers
            currentIndex: dialog.model.chosen
            onActivated: index => dialog.model.chosen = index
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: dialog.model.details
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            visible: !dialog.model.ready
            role: AppText.Secondary
            color: Theme.brandDark
            text: Texts.get("test_waits")
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("test_hint")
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
                objectName: "template-test-confirm-print"
                focus: true
                icon.name: "printer"
                text: dialog.model.ready ? Texts.get("test_print") : Texts.get("test_queue")
                onClicked: {
                    dialog.model.print();
                    dialog.close();
                }
            }
        }
    }
}
