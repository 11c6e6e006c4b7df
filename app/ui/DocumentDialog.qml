import QtQuick
import QtQuick.Layouts

// Shows a long text to read and to copy. `document` is {title, version, date, body}.
Dialog {
    id: dialog

    property var document: ({})

    // One of the booth's own documents, such as "privacy".
    function openLegal(id: string, body: string): void {
        document = {
            title: Texts.get("legal_" + id),
            version: "2026.11.08",
            date: Texts.get("legal_date"),
            body: body
        };
        open();
    }

    widest: 760
    height: Math.min(720, room.height)
    padding: 0

    contentItem: ColumnLayout {
        spacing: 0

        RowLayout {
            Layout.margins: 20

            ColumnLayout {
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Section
                    text: dialog.document.title ?? ""
                }
                AppText {
                    role: AppText.Small
                    text: Texts.get("document_version", {
                        version: dialog.document.version,
                        date: dialog.document.date
                    })
                }
            }
            IconButton {
                objectName: "documentClose"
                icon.name: "close"
                text: Texts.get("action_close")
                onClicked: dialog.close()
            }
        }
        Line {}
        Flickable {
            id: page

            Layout.fillWidth: true
            Layout.fillHeight: true
            contentHeight: body.implicitHeight + 40
            clip: true

            TextEdit {
                id: body

                x: 20
                y: 20
                width: page.width - 40
                text: dialog.document.body ?? ""
                textFormat: TextEdit.PlainText
                wrapMode: TextEdit.Wrap
                readOnly: true
                selectByMouse: true
                font.pixelSize: 14
                color: Theme.text
            }
        }
        Line {}
        RowLayout {
            Layout.margins: 12
            Layout.alignment: Qt.AlignRight

            AppButton {
                objectName: "documentCopy"
                kind: AppButton.Plain
                icon.name: "content-copy"
                text: copied.running ? Texts.get("document_copied") : Texts.get("document_copy")
                onClicked: {
                    clipboard.text = dialog.document.title + "\n文本版本：" + dialog.document.version + "\n更新日期：" + dialog.document.date + "\n\n" + dialog.document.body;
                    clipboard.selectAll();
                    clipboard.copy();
                    copied.restart();
                }
            }
            AppButton {
                text: Texts.get("action_close")
                onClicked: dialog.close()
            }
        }
        TextEdit {
            id: clipboard

            visible: false
            textFormat: TextEdit.PlainText
        }
        Timer {
            id: copied

            interval: 4000
        }
    }
}
