import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// A heading, and below it something long to read, which scrolls.
Dialog {
    id: dialog

    property string title
    default property alias content: column.content

    widest: 668

    contentItem: ColumnLayout {
        spacing: 16

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: dialog.title
            wrapMode: Text.Wrap
        }
        ScrollingColumn {
            id: column

            highest: Math.min(420, dialog.room.height - 180)
        }
        AppButton {
            objectName: "readingClose"
            Layout.alignment: Qt.AlignRight
            focus: true
            kind: AppButton.Plain
            text: Texts.get("action_close")
            onClicked: dialog.close()
        }
    }
}
