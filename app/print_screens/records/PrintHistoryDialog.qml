import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// All prints of one photo.
Dialog {
    id: dialog

    property string number
    property var prints: []

    function show(photo: string, records: var) {
        number = photo;
        prints = records;
        open();
    }

    widest: 698
    height: Math.min(560, room.height)

    contentItem: ColumnLayout {
        spacing: 16

        AppText {
            role: AppText.Section
            text: Texts.get("records_history_title", {
                number: dialog.number
            })
        }
        PageColumn {
            id: column

            Layout.fillWidth: true
            Layout.fillHeight: true
            clip: true

            Repeater {
                model: dialog.prints
                delegate: PlainCard {
                    id: print

                    required property string modelData

                    padding: 12

                    AppText {
                        Layout.fillWidth: true
                        role: AppText.Secondary
                        color: Theme.text
                        text: print.modelData
                        wrapMode: Text.WrapAnywhere
                    }
                }
            }
        }
        AppButton {
            Layout.alignment: Qt.AlignRight
            text: Texts.get("action_close")
            onClicked: dialog.close()
        }
    }
}
