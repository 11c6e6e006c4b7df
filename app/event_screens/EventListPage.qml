import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.EventScreens

Rectangle {
    id: page

    required property EventListModel model

    color: Theme.page

    ColumnLayout {
        anchors.fill: parent
        spacing: Theme.gap

        PageHeader {
            title: Texts.get("event_list")
            leading: BackButton {
                onClicked: page.model.back()
            }

            AppButton {
                objectName: "createEvent"
                icon.name: "plus"
                text: Texts.get("event_create")
                onClicked: page.model.edit("")
            }
            AppButton {
                objectName: "openSchedule"
                kind: AppButton.Outlined
                icon.name: "calendar"
                text: Texts.get("nav_schedule")
                onClicked: page.model.openSchedule()
            }
            AppButton {
                objectName: "openBin"
                kind: AppButton.Outlined
                icon.name: "delete-variant"
                text: Texts.get("event_bin")
                onClicked: page.model.bin.open()
            }
            HeaderChip {
                icon.name: "calendar-check"
                text: Texts.get("event_total", {
                    count: page.model.total
                })
            }
        }
        LayoutRepeater {
            model: page.model.problems

            delegate: NoteBox {
                required property string modelData

                danger: true
                icon: "alert-circle-outline"
                text: modelData
            }
        }
        EventFilters {
            filters: page.model.filters
            query: page.model.query
            onFilterChosen: key => page.model.setFilter(key)
            onQueryTyped: text => page.model.query = text
        }
        GridView {
            id: grid

            readonly property int columns: page.width < 600 ? 1 : page.width < 1040 ? 2 : 3
            readonly property bool hasNarrowCards: cellWidth < 480 // whose buttons need two rows

            objectName: "events"
            Layout.fillWidth: true
            Layout.fillHeight: true
            Layout.rightMargin: -20 // each cell ends with its gap
            visible: page.model.shown > 0
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            cellWidth: Math.floor(width / columns)
            cellHeight: hasNarrowCards ? 610 : 560
            cacheBuffer: 0 // the next row comes soon enough
            model: page.model
            delegate: EventCard {
                width: grid.cellWidth - 20
                height: grid.cellHeight - 20
                isNarrow: grid.hasNarrowCards
                onEditAsked: page.model.edit(eventId)
                onDeleteAsked: deleteDialog.ask(this)
                onStartAsked: page.model.start(eventId)
                onCodeAsked: page.model.showCode(eventId)
                onStatusAsked: menu => statuses.ask(this, menu)
            }
        }
        Item {
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: !grid.visible

            EmptyStatePanel {
                objectName: "noEvents"
                anchors.centerIn: parent
                visible: page.model.total === 0
                icon: "calendar-blank"
                title: Texts.get("event_none")
                message: Texts.get("event_none_hint")
            }
            Column {
                objectName: "noMatch"
                anchors.centerIn: parent
                visible: page.model.total > 0
                spacing: 16

                EmptyStatePanel {
                    readonly property bool searching: page.model.query.trim() !== ""

                    icon: "filter-remove-outline"
                    title: searching ? Texts.get("event_no_match") : Texts.get("event_none_with_status", {
                        status: Texts.get("event_status_" + page.model.filter)
                    })
                    message: searching ? Texts.get("event_no_match_hint") : Texts.get("event_none_with_status_hint")
                }
                AppButton {
                    objectName: "event-clear-filters"
                    anchors.horizontalCenter: parent.horizontalCenter
                    icon.name: "filter-remove"
                    text: Texts.get("event_show_all")
                    onClicked: page.model.clearFilters()
                }
            }
        }
    }
    EventStatusChoices {
        id: statuses

        objectName: "eventStatuses"
        list: page.model
        onChosen: key => page.model.isEnd(key) ? statusDialog.ask(statuses, key) : page.model.setStatus(eventId, key)
    }
    EventStatusDialog {
        id: statusDialog

        onChosen: (eventId, key) => page.model.setStatus(eventId, key)
    }
    EventDeleteDialog {
        id: deleteDialog

        onConfirmed: (eventId, movesFiles) => page.model.remove(eventId, movesFiles)
    }
    RecycleBinDialog {
        id: bin

        records: page.model.bin.events
        onRestoreAsked: index => page.model.bin.restore(index)
    }
    Connections {
        target: page.model.bin

        function onOpened(): void {
            bin.open();
        }
    }
    EventEditorLoader {
        editing: page.model.editing
    }
}
