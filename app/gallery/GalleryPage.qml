import QtQuick
import QtQuick.Layouts
import Kiosk.PrintScreens
import Kiosk.Ui
import Kiosk.Gallery

// All finished prints, for the operator: found by number, printed again, opened.
Rectangle {
    id: page

    required property GalleryPageModel model

    readonly property GalleryList list: model.list

    color: Theme.page

    ColumnLayout {
        anchors.fill: parent
        spacing: 12

        PageHeader {
            title: Texts.get("gallery_title")
            subtitle: Texts.get("gallery_subtitle")
            leading: BackButton {
                objectName: "galleryBack"
                onClicked: page.model.leave()
            }

            AppButton {
                objectName: "galleryImport"
                icon.name: "import"
                text: Texts.get("import_photos")
                onClicked: imports.start()
            }
            QuickReprintButton {
                objectName: "gallery-quick-reprint"
                model: page.model.reprint
            }
            AppButton {
                objectName: "galleryRefresh"
                kind: AppButton.Outlined
                icon.name: "refresh"
                text: Texts.get("gallery_refresh")
                busy: page.model.refreshing
                onClicked: page.model.refresh()
            }
        }
        ImportProgress {
            model: page.model.import
        }
        NoteBox {
            visible: !page.model.hasActiveEvent
            icon: "alert"
            text: Texts.get("gallery_no_active_event")
        }
        EventChips {
            Layout.fillWidth: true
            visible: page.model.hasActiveEvent && page.model.events.length > 1
            events: page.model.events
            chosen: page.list.event
            onPicked: id => page.list.event = id
        }
        GalleryFilters {
            visible: page.model.hasActiveEvent
            list: page.list
            onBackfillAsked: page.model.backfill()
        }
        GallerySearch {
            list: page.list
        }
        PrintGrid {
            id: grid

            Layout.fillWidth: true
            Layout.fillHeight: true
            Layout.rightMargin: -gap // each cell ends with its gap
            visible: page.list.count > 0
            list: page.list
            widest: 260
            cellHeight: Math.round((cellWidth - gap) / 0.82) + gap
            delegate: GalleryItemCard {
                width: grid.cellWidth - grid.gap
                height: grid.cellHeight - grid.gap
                enabled: index < grid.settled
                onClicked: page.model.open(index)
                editable: page.model.edit.possible
                onEditAsked: page.model.editAgain(index)
                onCountAsked: countDialog.ask(path, title, prints)
            }
        }
        Item {
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: !grid.visible

            BusySpinner {
                anchors.centerIn: parent
                visible: page.list.loading
            }
            Column {
                objectName: "noPhotos"
                anchors.centerIn: parent
                visible: !page.list.loading
                spacing: 16

                EmptyStatePanel {
                    icon: "image-multiple"
                    title: Texts.get("gallery_no_photos")
                    message: Texts.get("gallery_no_photos_desc")
                }
                AppButton {
                    objectName: "galleryStart"
                    anchors.horizontalCenter: parent.horizontalCenter
                    kind: AppButton.Outlined
                    text: Texts.get("gallery_start_session")
                    onClicked: page.model.leave()
                }
            }
        }
    }
    PhotoImportDialogs {
        id: imports

        model: page.model.import
    }
    TemplateChoiceDialog {
        id: editTemplates

        templates: page.model.edit.templates
        onChosen: id => page.model.edit.chooseTemplate(id)
        onCancelled: page.model.edit.chooseTemplate("")
    }
    Connections {
        target: page.model.edit

        function onTemplateWanted() {
            editTemplates.open();
        }
    }
    PrintCountDialog {
        id: countDialog

        onChosen: (path, count) => page.model.setPrintCount(path, count)
    }
    Loader {
        active: page.model.viewer !== null
        sourceComponent: PhotoViewer {
            model: page.model.viewer
            visible: true
            onClosed: page.model.closeViewer()
        }
    }
    StyleEditor {
        model: page.model.styles
    }
}
