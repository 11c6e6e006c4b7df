import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// One print of the kiosk's gallery, with what can be done with it.
T.AbstractButton {
    id: card

    required property int index
    required property string path
    required property string title
    required property string design
    required property string size
    required property string time
    required property url thumbnail
    required property int prints
    required property bool favourite
    required property bool imported

    signal favouriteAsked
    signal detailsAsked
    signal printAsked
    signal shareAsked

    objectName: "photo-" + title

    background: Rectangle {
        radius: 16
        color: Theme.surface
        border.width: card.visualFocus ? 2 : 1
        border.color: card.visualFocus || card.down ? Theme.brand : Theme.outline
    }
    contentItem: Item {
        PrintThumbnail {
            x: 8
            y: 8
            width: parent.width - 16
            height: parent.height - 100
            source: card.thumbnail

            TagBadge {
                x: 10
                y: 10
                visible: card.imported
                overPicture: true
                colour: Theme.success
                text: Texts.get("kiosk_gallery_import")
            }
        }
        RowLayout {
            x: 14
            y: parent.height - 84
            width: parent.width - 28
            spacing: 8

            StatusPill {
                text: card.prints > 0 ? Texts.get("gallery_printed") : "NEW"
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Strong
                text: card.title
                elide: Text.ElideRight
            }
        }
        Row {
            anchors.right: parent.right
            anchors.rightMargin: 8
            anchors.bottom: parent.bottom
            anchors.bottomMargin: 6

            component Action: IconButton {
                inset: 6
            }

            Action {
                objectName: "favourite-" + card.title
                icon.name: card.favourite ? "heart" : "heart-outline"
                color: card.favourite ? Theme.danger : Theme.textMuted
                text: Texts.get("gallery_favorites")
                onClicked: card.favouriteAsked()
            }
            Action {
                objectName: "details-" + card.title
                icon.name: "information-outline"
                text: Texts.get("photo_details")
                onClicked: card.detailsAsked()
            }
            Action {
                objectName: "printPhoto-" + card.title
                icon.name: "printer"
                text: Texts.get("gallery_print")
                onClicked: card.printAsked()
            }
            Action {
                objectName: "share-" + card.title
                icon.name: "share-variant"
                text: Texts.get("photo_share")
                onClicked: card.shareAsked()
            }
        }
    }
}
