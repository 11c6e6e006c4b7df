import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// An event's prints: the counts, and its photos while it is open.
PlainCard {
    id: card

    required property string eventId
    required property string name
    required property string counts
    required property string printers
    required property int before
    required property bool isOpen
    required property var photos
    required property int photoCount

    signal toggled
    signal exportAsked
    signal morePhotosAsked
    signal reprintAsked(string recordKey, int copies)
    signal copiesAsked(string recordKey, string number)
    signal historyAsked(string number, var prints)
    signal tickAsked(string recordKey)
    signal photoAsked(var photo)

    spacing: 8

    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Strong
            text: card.name
            elide: Text.ElideRight
        }
        AppButton {
            objectName: "print-event-toggle-" + card.eventId
            kind: AppButton.Plain
            icon.name: card.isOpen ? "chevron-up" : "chevron-down"
            text: card.isOpen ? Texts.get("records_close") : Texts.get("records_open", {
                count: card.photoCount
            })
            onClicked: card.toggled()
        }
        AppButton {
            kind: AppButton.Plain
            text: Texts.get("records_export_event")
            onClicked: card.exportAsked()
        }
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Secondary
        text: card.counts
        wrapMode: Text.Wrap
    }
    AppText {
        Layout.fillWidth: true
        visible: text !== ""
        role: AppText.Small
        text: card.printers
        wrapMode: Text.Wrap
    }
    AppText {
        Layout.fillWidth: true
        visible: card.before > 0
        role: AppText.Small
        text: Texts.get("records_before", {
            count: card.before
        })
        wrapMode: Text.Wrap
    }
    WrappingRow {
        visible: card.isOpen

        Repeater {
            model: card.photos
            delegate: PhotoRecordCard {
                onReprintAsked: card.reprintAsked(photo.recordKey, 1)
                onCopiesAsked: card.copiesAsked(photo.recordKey, photo.number)
                onHistoryAsked: card.historyAsked(photo.number, photo.prints)
                onTickAsked: card.tickAsked(photo.recordKey)
                onPhotoAsked: card.photoAsked(photo)
            }
        }
    }
    AppButton {
        visible: card.isOpen && card.photoCount > card.photos.length
        kind: AppButton.Plain
        text: Texts.get("records_more_photos", {
            count: card.photoCount
        })
        onClicked: card.morePhotosAsked()
    }
}
