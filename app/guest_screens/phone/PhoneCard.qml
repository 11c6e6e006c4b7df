import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// Invites guests to shoot from their own phones.
Rectangle {
    id: card

    required property PhoneCardModel model
    property bool upright: false

    objectName: "phoneCard"
    visible: model.shown
    width: upright ? 150 : 174
    height: column.height + 24
    radius: 18
    color: Theme.surface
    border.color: Theme.outline

    Column {
        id: column

        anchors.horizontalCenter: parent.horizontalCenter
        y: 12
        width: parent.width - 24
        spacing: 6

        AppText {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            font.pixelSize: 13
            font.weight: Font.Bold
            text: Texts.get("phone_card_title")
            wrapMode: Text.Wrap
        }
        PictureView {
            objectName: "phoneCode"
            anchors.horizontalCenter: parent.horizontalCenter
            visible: !!card.model.code
            width: card.upright ? 122 : 146
            height: width
            smooth: false
            picture: card.model.code
        }
        AppText {
            width: parent.width
            height: 94
            visible: !card.model.code
            horizontalAlignment: Text.AlignHCenter
            verticalAlignment: Text.AlignVCenter
            role: AppText.Small
            text: card.model.problem || Texts.get("phone_card_waiting")
            maximumLineCount: 4
            elide: Text.ElideRight
            wrapMode: Text.Wrap
        }
        AppText {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            font.pixelSize: 11
            color: Theme.textSecondary
            text: Texts.get("phone_card_hint")
        }
    }
}
