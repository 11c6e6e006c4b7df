import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Cloud
import Kiosk.Ui

// The events whose guests have sent blessings.
SectionCard {
    id: card

    required property BlessingCardModel model

    readonly property var events: model.events
    property bool expanded: true

    icon: "filmstrip"
    title: Texts.get("blessing_title")
    subtitle: Texts.get("blessing_card_count", {
        events: card.events.length,
        videos: card.model.videos
    })
    trailing: RowLayout {
        spacing: 4

        BusySpinner {
            objectName: "countingBlessings"
            visible: card.model.loading
            size: 16
        }
        IconButton {
            objectName: "refreshBlessingCard"
            enabled: !card.model.loading
            icon.name: "refresh"
            text: Texts.get("blessing_card_refresh")
            onClicked: card.model.refresh()
        }
        IconButton {
            objectName: "blessingCardToggle"
            icon.name: card.expanded ? "chevron-up" : "chevron-down"
            text: card.expanded ? Texts.get("blessing_card_hide") : Texts.get("blessing_card_show")
            onClicked: card.expanded = !card.expanded
        }
    }

    NoteBox {
        objectName: "blessingsIncomplete"
        visible: !card.model.loading && card.model.incomplete
        icon: "alert-circle-outline"
        text: Texts.get("blessing_card_incomplete")
    }
    AppText {
        objectName: "noBlessings"
        Layout.fillWidth: true
        visible: !card.model.loading && !card.model.incomplete && card.events.length === 0
        role: AppText.Secondary
        text: Texts.get("blessing_card_none")
        wrapMode: Text.Wrap
    }
    ListView {
        id: list

        Layout.fillWidth: true
        visible: card.expanded && count > 0
        implicitHeight: Math.min(contentHeight, 392)
        clip: true
        reuseItems: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollHandle {}
        model: card.events.length
        delegate: RowLayout {
            id: row

            required property int index
            readonly property var event: card.events[index]

            width: list.width - 12
            height: 56
            spacing: 12

            Icon {
                name: "filmstrip"
                color: Theme.textMuted
            }
            ColumnLayout {
                spacing: 2

                AppText {
                    Layout.fillWidth: true
                    role: AppText.Strong
                    text: row.event?.name || row.event?.time || ""
                    elide: Text.ElideRight
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Secondary
                    text: row.event?.time ?? ""
                    elide: Text.ElideRight
                }
            }
            AppText {
                role: AppText.Label
                text: Texts.get("blessing_videos", {
                    count: row.event?.videos ?? 0
                })
            }
            IconButton {
                objectName: "blessingWall" + row.index
                icon.name: "play-circle-outline"
                text: Texts.get("blessing_card_open")
                onClicked: card.model.openWall(row.index)
            }
        }
    }
    Loader {
        active: card.model.wall !== null
        visible: false // has no place in the card
        sourceComponent: BlessingVideoWall {
            model: card.model.wall
            visible: true
            onClosed: card.model.closeWall()
        }
    }
}
