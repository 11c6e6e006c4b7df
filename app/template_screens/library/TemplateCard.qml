import QtQuick
import QtQuick.Layouts
import Kiosk.Templates
import Kiosk.TemplateScreens
import Kiosk.Ui

// One template with its facts. A double tap opens it in the editor, unless templates are chosen for deletion.
TapCard {
    id: item

    required property templateCardFacts card
    readonly property var facts: card // its preview has a type of another module
    property bool selecting: false

    signal favouriteAsked(bool favourite)

    objectName: "card-" + card.id
    text: card.name
    opens: !selecting

    background: Rectangle {
        readonly property bool marked: item.selecting ? item.card.selected : item.card.current || item.card.favourite

        radius: Theme.cardRadius
        color: Theme.surface
        border.width: marked ? 2.5 : item.visualFocus ? 2 : 1
        border.color: item.selecting ? (item.card.selected ? Theme.danger : Theme.outline) : item.card.current || item.visualFocus ? Theme.brand : item.card.favourite ? "#FFC107" : Theme.outline
    }
    contentItem: Item {
        TemplateRenderer {
            x: 6
            y: 6
            width: parent.width - 12
            height: 0.6 * parent.height - 6
            preview: item.facts.preview
            showPhotoCount: true
            showFavourite: !item.selecting
            isFavourite: item.card.favourite
            onFavouriteClicked: item.favouriteAsked(!item.card.favourite)
        }
        ColumnLayout {
            x: 10
            y: 0.6 * parent.height + 10
            width: parent.width - 20
            spacing: 8

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: item.card.name
                elide: Text.ElideRight
            }
            RowLayout {
                TagBadge {
                    text: item.card.layout
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Small
                    text: Texts.get("lib_elements", {
                        count: item.card.elements
                    })
                    horizontalAlignment: Text.AlignRight
                }
            }
        }
        Rectangle {
            readonly property bool selected: item.card.selected

            anchors.right: parent.right
            anchors.top: parent.top
            anchors.margins: 8
            visible: item.selecting || item.card.current
            width: 28
            height: 28
            radius: 14
            color: !item.selecting ? Theme.brand : selected ? Theme.danger : "#E6FFFFFF"
            border.width: item.selecting ? 2 : 0
            border.color: selected ? Theme.danger : Theme.textMuted

            Icon {
                anchors.centerIn: parent
                visible: parent.selected || !item.selecting
                name: "check"
                size: 16
                color: "white"
            }
        }
    }
}
