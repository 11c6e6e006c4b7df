import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// One print of the operator's gallery. A right click or a long press corrects how often it was printed.
T.AbstractButton {
    id: card

    required property int index
    required property string path
    required property string title
    required property string eventName
    required property string design
    required property string size
    required property url thumbnail
    required property int prints
    required property bool favourite

    property bool editable: false // it can be retouched again

    signal countAsked
    signal editAsked

    objectName: "print-" + title
    onPressAndHold: countAsked()

    TapHandler {
        acceptedButtons: Qt.RightButton
        acceptedDevices: PointerDevice.Mouse | PointerDevice.TouchPad // a finger has no buttons
        onTapped: card.countAsked()
    }

    background: Rectangle {
        radius: Theme.cardRadius
        color: Theme.surface
        border.width: card.visualFocus ? 2 : 1
        border.color: card.visualFocus || card.down ? Theme.brand : Theme.outline
    }
    contentItem: Item {
        PrintThumbnail {
            x: 6
            y: 6
            width: parent.width - 12
            height: parent.height - facts.height - 22
            source: card.thumbnail
        }
        Column {
            id: facts

            x: 12
            anchors.bottom: parent.bottom
            anchors.bottomMargin: 10
            width: parent.width - 24
            spacing: 1

            RowLayout {
                width: parent.width
                height: badge.implicitHeight // also without it: all pictures are equally large
                spacing: 6

                Icon {
                    visible: card.favourite
                    name: "star"
                    size: 16
                    color: Theme.brand
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Strong
                    text: card.title
                    elide: Text.ElideRight
                }
                TagBadge {
                    id: badge

                    visible: card.prints === 0
                    text: Texts.get("gallery_new_badge")
                }
            }
            AppText {
                width: parent.width
                visible: text !== ""
                role: AppText.Small
                text: card.eventName
                color: Theme.brand
                elide: Text.ElideRight
            }
            AppText {
                width: parent.width - (card.editable ? 36 : 0)
                role: AppText.Small
                text: (card.design || Texts.get("gallery_no_template")) + " · " + card.size
                elide: Text.ElideRight
            }
            Row {
                opacity: card.prints > 0 ? 1 : 0
                spacing: 4

                Icon {
                    anchors.verticalCenter: parent.verticalCenter
                    name: "printer"
                    size: 14
                    color: Theme.success
                }
                AppText {
                    role: AppText.Small
                    text: Texts.get("gallery_printed_n", {
                        count: card.prints
                    })
                    color: Theme.success
                }
            }
        }
        IconButton {
            id: editButton

            objectName: "gallery-second-edit-" + card.title
            anchors.right: parent.right
            anchors.bottom: parent.bottom
            visible: card.editable
            icon.name: "face"
            color: Theme.brand
            text: Texts.get("gallery_edit_again")
            background: Rectangle {
                radius: Theme.radius
                color: editButton.down ? Theme.track : Theme.brandTint
            }
            onClicked: card.editAsked()
        }
    }
}
