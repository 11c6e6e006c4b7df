import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// One profile in the list. The default one has a frame in our colour.
Rectangle {
    id: card

    required property int index
    required property string profileId
    required property string name
    required property string details
    required property bool isDefault

    signal testAsked
    signal copyAsked
    signal editAsked
    signal removalAsked

    implicitHeight: row.implicitHeight + 20
    radius: Theme.radius
    color: Theme.surface
    border.width: isDefault ? 2 : 1
    border.color: isDefault ? Theme.brand : Theme.outline

    RowLayout {
        id: row

        anchors.verticalCenter: parent.verticalCenter
        x: 12
        width: parent.width - 16
        spacing: 0

        ColumnLayout {
            spacing: 2

            RowLayout {
                spacing: 8

                AppText {
                    Layout.fillWidth: !card.isDefault
                    Layout.maximumWidth: card.width - 260
                    role: AppText.Strong
                    text: card.name
                    elide: Text.ElideRight
                }
                TagBadge {
                    visible: card.isDefault
                    text: Texts.get("profile_is_default")
                }
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: card.details
                wrapMode: Text.Wrap
            }
        }
        IconButton {
            objectName: "testProfile" + card.index
            once: true
            icon.name: "printer"
            text: Texts.get("profile_test")
            onClicked: card.testAsked()
        }
        IconButton {
            objectName: "copyProfile" + card.index
            once: true
            icon.name: "content-copy"
            text: Texts.get("profile_copy")
            onClicked: card.copyAsked()
        }
        IconButton {
            objectName: "editProfile" + card.index
            icon.name: "pencil"
            text: Texts.get("profile_edit")
            onClicked: card.editAsked()
        }
        IconButton {
            objectName: "removeProfile" + card.index
            icon.name: "delete"
            color: Theme.danger
            text: Texts.get("profile_delete")
            onClicked: card.removalAsked()
        }
    }
}
