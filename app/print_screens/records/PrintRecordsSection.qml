import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.PrintScreens

// Every print of the booth, event by event, with the table for the accountant.
Rectangle {
    id: section

    required property PrintRecordsModel model
    required property QuickReprintModel reprint

    radius: 10
    color: Theme.surface
    border.color: Theme.outline

    ColumnLayout {
        anchors.fill: parent
        anchors.margins: 22
        spacing: 10

        AppText {
            role: AppText.Section
            text: Texts.get("records_title")
        }
        WrappingRow {
            DropDown {
                objectName: "records-filter"
                visible: count > 1
                implicitWidth: 190
                model: section.model.events
                currentIndex: section.model.filter
                onActivated: index => section.model.filter = index
            }
            AppButton {
                objectName: "print-events-expand-all"
                kind: AppButton.Plain
                text: Texts.get("records_expand_all")
                onClicked: section.model.setAllOpen(true)
            }
            AppButton {
                objectName: "print-events-collapse-all"
                enabled: section.model.anyOpen
                kind: AppButton.Plain
                text: Texts.get("records_collapse_all")
                onClicked: section.model.setAllOpen(false)
            }
            QuickReprintButton {
                objectName: "print-quick-search-open"
                model: section.reprint
            }
            AppButton {
                objectName: "records-reprint-ticked"
                visible: section.model.ticked > 0
                icon.name: "printer"
                text: Texts.get("monitor_batch_count", {
                    count: section.model.ticked
                })
                onClicked: batch.open()
            }
            AppButton {
                objectName: "records-export"
                kind: AppButton.Outlined
                busy: section.model.exporting
                icon.name: "file-export"
                text: Texts.get("records_export_all")
                onClicked: {
                    folder.ofAll = true;
                    folder.ask();
                }
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("records_hint")
            wrapMode: Text.Wrap
        }
        ListView {
            id: list

            objectName: "printRecords"
            Layout.fillWidth: true
            Layout.fillHeight: true
            model: section.model
            spacing: 12
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}

            delegate: EventRecordCard {
                width: list.width - 12
                onToggled: section.model.toggle(eventId)
                onExportAsked: {
                    folder.ofAll = false;
                    folder.eventId = eventId;
                    folder.ask();
                }
                onMorePhotosAsked: section.model.showMorePhotos(eventId)
                onReprintAsked: (recordKey, copies) => section.model.reprint(recordKey, copies)
                onCopiesAsked: (recordKey, number) => copies.askFor(recordKey, number)
                onHistoryAsked: (number, prints) => history.show(number, prints)
                onTickAsked: recordKey => section.model.tick(recordKey)
                onPhotoAsked: photo => enlarged.show([photo.number, name, photo.total].join(" · "), photo.picture, photo.thumbnail)
            }
            footer: AppButton {
                objectName: "moreEvents"
                visible: section.model.hasMore
                height: visible ? implicitHeight : 0
                kind: AppButton.Plain
                text: Texts.get("records_more_events")
                onClicked: section.model.showMore()
            }

            EmptyStatePanel {
                anchors.centerIn: parent
                visible: list.count === 0
                icon: "history"
                title: Texts.get("records_none")
            }
        }
    }
    FileChooser {
        id: folder

        property bool ofAll
        property string eventId

        title: Texts.get("records_export_folder")
        wanted: FileChooserModel.Folder
        onChosen: paths => ofAll ? section.model.exportAll(paths[0]) : section.model.exportEvent(paths[0], eventId)
    }
    CopiesDialog {
        id: copies

        property string recordKey

        function askFor(key: string, number: string) {
            recordKey = key;
            title = Texts.get("records_copies_title", {
                number: number
            });
            open();
        }

        message: Texts.get("records_copies_hint")
        confirmLabel: Texts.get("records_copies_start")
        onConfirmed: section.model.reprint(recordKey, count)
    }
    CopiesDialog {
        id: batch

        title: Texts.get("reprint_batch_title", {
            count: section.model.ticked
        })
        message: Texts.get("records_copies_hint")
        confirmLabel: Texts.get("reprint_batch_start")
        onConfirmed: section.model.reprintTicked(count)
    }
    PrintedPhotoDialog {
        id: enlarged
    }
    PrintHistoryDialog {
        id: history
    }
}
