import QtQuick
import QtQuick.Templates as T
import Kiosk.Templates
import Kiosk.Ui

// A template that an event may offer; a tap chooses it, or no longer.
T.AbstractButton {
    id: card

    required property string templateId
    required property string name
    required property templatePreview preview
    property bool selected: false
    property string tag // beside the name
    property color tagColour: Theme.brand
    property color tagGround: Theme.brandTint

    objectName: "choose-" + templateId
    text: name

    Accessible.role: Accessible.CheckBox
    Accessible.checked: selected

    background: Rectangle {
        radius: 16
        color: Theme.surface
        border.width: card.selected || card.visualFocus ? 2 : 1
        border.color: card.selected ? Theme.brand : card.visualFocus ? Theme.brandDark : Theme.outline

        Behavior on border.color {
            ColorAnimation {
                duration: 200
            }
        }
    }
    contentItem: Item {
        Rectangle {
            x: 8
            y: 8
            width: parent.width - 16
            height: parent.height - 44
            radius: 10
            color: Theme.track

            TemplateRenderer {
                anchors.fill: parent
                anchors.margins: 6
                preview: card.preview
            }
        }
        AppText {
            x: 12
            anchors.bottom: parent.bottom
            anchors.bottomMargin: 9
            width: parent.width - 24 - (badge.visible ? badge.width + 6 : 0)
            role: AppText.Small
            color: Theme.text
            text: card.name
            elide: Text.ElideRight
        }
        TagBadge {
            id: badge

            anchors.right: parent.right
            anchors.rightMargin: 8
            anchors.bottom: parent.bottom
            anchors.bottomMargin: 7
            visible: text !== ""
            colour: card.tagColour
            color: card.tagGround
            text: card.tag
        }
        Rectangle {
            anchors.right: parent.right
            anchors.top: parent.top
            anchors.margins: 8
            visible: card.selected
            width: 24
            height: 24
            radius: 12
            color: Theme.brand

            Icon {
                anchors.centerIn: parent
                name: "check"
                size: 16
                color: Theme.brandText
            }
        }
    }
}
