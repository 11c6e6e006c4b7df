import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Cloud
import Kiosk.Ui

// The store's albums in the cloud, and the photos of one.
Dialog {
    id: browser

    required property WorkspaceAlbumModel model

    widest: 1000
    height: Math.min(760, room.height)

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            spacing: 4

            IconButton {
                objectName: "allAlbums"
                visible: browser.model.isOpen
                enabled: !browser.model.loading
                icon.name: "arrow-left"
                text: Texts.get("action_back")
                onClicked: browser.model.showList()
            }
            AppText {
                objectName: "workspaceTitle"
                Layout.fillWidth: true
                role: AppText.Section
                text: browser.model.isOpen ? Texts.get("album_sheet_count", {
                    name: browser.model.name || Texts.get("workspace_album"),
                    count: browser.model.count
                }) : Texts.get("workspace_title")
                elide: Text.ElideMiddle
            }
            IconButton {
                objectName: "closeWorkspace"
                icon.name: "close"
                text: Texts.get("action_close")
                onClicked: browser.close()
            }
        }
        PhotoChoiceActions {
            visible: browser.model.isOpen
            addLabel: Texts.get("workspace_add")
            question: Texts.get("workspace_remove_question")
            consequence: Texts.get("workspace_remove_hint", {
                count: browser.model.chosen
            })
            chosen: browser.model.chosen
            busy: browser.model.busy
            onAddAsked: files => browser.model.add(files)
            onRemoveAsked: browser.model.removeChosen()
        }
        Line {}
        Item {
            Layout.fillWidth: true
            Layout.fillHeight: true

            ListView {
                id: list

                anchors.fill: parent
                visible: !browser.model.isOpen
                clip: true
                boundsBehavior: Flickable.StopAtBounds
                T.ScrollBar.vertical: ScrollHandle {}
                model: browser.model.albums
                delegate: SettingsNavRow {
                    required property var modelData
                    required property int index

                    objectName: "workspaceAlbum" + index
                    width: list.width - 12
                    enabled: !browser.model.loading
                    icon.name: "image-multiple"
                    text: modelData.name || Texts.get("workspace_unnamed")
                    subtitle: Texts.get("album_photos", {
                        count: modelData.photos
                    })
                    onClicked: browser.model.openAlbum(index)
                }
            }
            PhotoChoice {
                anchors.fill: parent
                visible: browser.model.isOpen
                model: browser.model
                onTapped: row => browser.model.tap(row)
                onSeen: row => browser.model.fetch(row)
            }
            BusySpinner {
                anchors.centerIn: parent
                visible: browser.model.loading
            }
            EmptyStatePanel {
                anchors.centerIn: parent
                visible: !browser.model.loading && (browser.model.isOpen ? browser.model.count : browser.model.albums.length) === 0
                icon: "cloud"
                title: Texts.get("workspace_empty")
            }
        }
    }
}
