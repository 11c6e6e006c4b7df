import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// The facts of one print.
Dialog {
    id: dialog

    property var rows: []
    property string title

    function show(photo: HomePhotoCard) {
        title = photo.title;
        rows = [["design", photo.design || Texts.get("gallery_no_template")], ["size", photo.size], ["time", photo.time], ["printed", Texts.get(photo.prints > 0 ? "gallery_printed" : "gallery_unprinted")], ["favourite", Texts.get(photo.favourite ? "photo_marked" : "photo_unmarked")], ["path", photo.path]];
        open();
    }

    widest: 520

    contentItem: ColumnLayout {
        spacing: 10

        AppText {
            Layout.fillWidth: true
            role: AppText.Heading
            text: dialog.title
            elide: Text.ElideRight
        }
        LayoutRepeater {
            model: dialog.rows
            delegate: RowLayout {
                id: fact

                required property var modelData

                spacing: 12

                AppText {
                    Layout.alignment: Qt.AlignTop
                    Layout.preferredWidth: 72
                    role: AppText.Secondary
                    text: Texts.get("photo_" + fact.modelData[0])
                }
                AppText {
                    Layout.fillWidth: true
                    role: fact.modelData[0] === "path" ? AppText.Small : AppText.Label
                    text: fact.modelData[1]
                    wrapMode: Text.WrapAnywhere
                }
            }
        }
        AppButton {
            objectName: "closeDetails"
            Layout.alignment: Qt.AlignRight
            focus: true
            text: Texts.get("action_close")
            onClicked: dialog.close()
        }
    }
}
