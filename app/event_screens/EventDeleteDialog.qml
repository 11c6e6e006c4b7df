import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// Asks before an event goes, and where its photos shall be.
Dialog {
    id: dialog

    property string eventId
    property string name
    property bool movesFiles: false

    signal confirmed(string eventId, bool movesFiles)

    function ask(card: EventCard): void {
        eventId = card.eventId;
        name = card.name;
        movesFiles = false;
        open();
    }

    component Choice: T.AbstractButton {
        id: choice

        property bool selected
        property string effect

        Layout.fillWidth: true
        padding: 14
        implicitHeight: implicitContentHeight + 2 * padding

        Accessible.role: Accessible.RadioButton
        Accessible.checked: selected

        background: Rectangle {
            radius: Theme.cardRadius
            color: choice.selected || choice.down ? Theme.brandTint : Theme.surface
            border.width: choice.visualFocus ? 2 : 1
            border.color: choice.selected || choice.visualFocus ? Theme.brand : Theme.outline
        }
        contentItem: RowLayout {
            spacing: 12

            Icon {
                name: choice.selected ? "radiobox-marked" : "radiobox-blank"
                color: choice.selected ? Theme.brand : Theme.textMuted
            }
            ColumnLayout {
                spacing: 2

                AppText {
                    Layout.fillWidth: true
                    role: AppText.Label
                    text: choice.text
                    wrapMode: Text.Wrap
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Small
                    text: choice.effect
                    wrapMode: Text.Wrap
                }
            }
        }
    }

    widest: 520

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            role: AppText.Section
            text: Texts.get("event_delete_title")
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            color: Theme.text
            text: Texts.get("event_delete_effect", {
                name: dialog.name
            })
            wrapMode: Text.Wrap
        }
        Choice {
            objectName: "keepFiles"
            selected: !dialog.movesFiles
            text: Texts.get("event_delete_keep")
            effect: Texts.get("event_delete_keep_effect")
            onClicked: dialog.movesFiles = false
        }
        Choice {
            objectName: "moveFiles"
            selected: dialog.movesFiles
            text: Texts.get("event_delete_move")
            effect: Texts.get("event_delete_move_effect")
            onClicked: dialog.movesFiles = true
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("event_delete_cloud")
            wrapMode: Text.Wrap
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            Layout.topMargin: 8
            spacing: 10

            AppButton {
                objectName: "keepEvent"
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "deleteEvent"
                danger: true
                text: Texts.get("event_delete")
                onClicked: {
                    dialog.close();
                    dialog.confirmed(dialog.eventId, dialog.movesFiles);
                }
            }
        }
    }
}
