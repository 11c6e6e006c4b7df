import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// The events that phones can open, newest first.
SectionCard {
    id: card

    required property CloudAlbumServiceModel model

    readonly property var events: model.events
    property bool expanded: true

    icon: "folder"
    title: Texts.get("album_events")
    subtitle: Texts.get("album_events_count", {
        events: card.model.eventCount,
        photos: card.model.photoCount
    })
    trailing: IconButton {
        objectName: "albumEventsToggle"
        icon.name: card.expanded ? "chevron-up" : "chevron-down"
        text: card.expanded ? Texts.get("album_events_hide") : Texts.get("album_events_show")
        onClicked: card.expanded = !card.expanded
    }

    AppText {
        objectName: "noAlbumEvents"
        Layout.fillWidth: true
        visible: card.events.length === 0
        role: AppText.Secondary
        text: Texts.get("album_events_none")
        wrapMode: Text.Wrap
    }
    LayoutRepeater {
        model: card.expanded ? card.events.length : 0

        delegate: ShootingEventRow {
            required property int index

            event: card.events[index]
            objectName: "albumEvent" + index
            onCodeAsked: event => card.model.showCode(event)
            onBlessingsAsked: event => card.model.openBlessingCode(event)
            onAlbumAsked: card.model.openAlbum(event)
            onRetryAsked: card.model.cloud.retry()
        }
    }
}
