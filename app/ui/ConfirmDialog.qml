import QtQuick
import QtQuick.Layouts

// Asks before something happens. `confirmed` comes from its button or Enter: Escape and a tap outside are a no, and so
// is Enter where something would be lost.
Dialog {
    id: dialog

    property string title
    property string message
    property string confirmLabel: Texts.get("action_confirm")
    property string cancelLabel: Texts.get("action_cancel")
    property bool danger: false

    readonly property int buttonHeight: dark ? 56 : 42 // guests stand

    signal confirmed

    contentItem: ColumnLayout {
        spacing: 16

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: dialog.title
            color: dialog.dark ? Theme.guestText : Theme.text
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            visible: text !== ""
            role: dialog.dark ? AppText.Body : AppText.Secondary
            text: dialog.message
            color: dialog.dark ? Theme.guestHint : Theme.textSecondary
            wrapMode: Text.Wrap
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            Layout.topMargin: 8
            spacing: 10

            AppButton {
                objectName: "dialogCancel"
                focus: dialog.danger
                visible: text !== ""
                implicitHeight: dialog.buttonHeight
                kind: dialog.dark ? AppButton.Outlined : AppButton.Plain
                text: dialog.cancelLabel
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "dialogConfirm"
                focus: !dialog.danger
                implicitHeight: dialog.buttonHeight
                danger: dialog.danger
                text: dialog.confirmLabel
                onClicked: {
                    dialog.close();
                    dialog.confirmed();
                }
            }
        }
    }
}
