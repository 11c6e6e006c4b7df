import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// How many copies of each photo shall be printed again.
Dialog {
    id: dialog

    property string title
    property string message
    property string confirmLabel
    property int count: 1

    signal confirmed

    onAboutToShow: count = 1

    contentItem: ColumnLayout {
        spacing: 16

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: dialog.title
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: dialog.message
            wrapMode: Text.Wrap
        }
        OptionSelector {
            objectName: "reprintCopies"
            options: [1, 2, 3, 4, 6, 10]
            labels: {
                const labels = {};
                for (const count of options)
                    labels[count] = Texts.get("copies_of", {
                        count: count
                    });
                return labels;
            }
            value: dialog.count
            onChosen: option => dialog.count = option
        }
        CountStepper {
            objectName: "reprintCount"
            Layout.alignment: Qt.AlignHCenter
            to: 99
            value: dialog.count
            onChanged: value => dialog.count = value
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
                objectName: "startReprint"
                focus: true
                icon.name: "printer"
                text: dialog.confirmLabel
                onClicked: {
                    dialog.close();
                    dialog.confirmed();
                }
            }
        }
    }
}
