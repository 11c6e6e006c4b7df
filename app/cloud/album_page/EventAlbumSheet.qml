import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// What one event shares from this booth.
Dialog {
    id: sheet

    required property EventAlbumModel model
    required property bool hasStore

    widest: 1000
    height: Math.min(760, room.height)

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            spacing: 4

            ColumnLayout {
                spacing: 2

                AppText {
                    role: AppText.Section
                    text: Texts.get("album_sheet_title")
                }
                AppText {
                    objectName: "albumSheetCount"
                    Layout.fillWidth: true
                    role: AppText.Secondary
                    text: Texts.get("album_sheet_count", {
                        name: sheet.model.name,
                        count: sheet.model.count
                    })
                    elide: Text.ElideMiddle
                }
            }
            IconButton {
                objectName: "refreshAlbum"
                enabled: !sheet.model.busy
                icon.name: "refresh"
                text: Texts.get("album_refresh")
                onClicked: sheet.model.refresh()
            }
            IconButton {
                objectName: "closeAlbum"
                icon.name: "close"
                text: Texts.get("action_close")
                onClicked: sheet.close()
            }
        }
        PhotoChoiceActions {
            addLabel: Texts.get("album_add")
            question: Texts.get("album_remove_question")
            consequence: Texts.get("album_remove_hint", {
                count: sheet.model.chosen
            }) + (sheet.hasStore ? "\n" + Texts.get("album_remove_cloud") : "")
            chosen: sheet.model.chosen
            busy: sheet.model.busy
            onAddAsked: files => sheet.model.add(files)
            onRemoveAsked: sheet.model.removeChosen()
        }
        Line {}
        PhotoChoice {
            objectName: "albumPhotos"
            Layout.fillWidth: true
            Layout.fillHeight: true
            model: sheet.model
            onTapped: row => sheet.model.tap(row)

            BusySpinner {
                anchors.centerIn: parent
                visible: sheet.model.loading
            }
            EmptyStatePanel {
                objectName: "albumEmpty"
                anchors.centerIn: parent
                visible: !sheet.model.loading && sheet.model.count === 0
                icon: "image-multiple"
                title: Texts.get("album_sheet_empty")
            }
        }
    }
}
