import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// What invites guests: the start button, and above a host's own picture its title.
Item {
    id: hero

    required property WelcomeModel model
    property bool showTitle: true
    property real zoom: 1

    Column {
        visible: hero.model.hasTitle && hero.showTitle
        anchors.horizontalCenter: parent.horizontalCenter
        y: 0.45 * (parent.height - height)
        width: parent.width / hero.zoom - 64
        scale: hero.zoom

        AppText {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
            maximumLineCount: 2
            elide: Text.ElideRight
            font.pixelSize: 18
            font.weight: Font.ExtraBold
            font.letterSpacing: 6
            color: Theme.guestText
            bottomPadding: 12
            text: hero.model.titleEn.toUpperCase()
        }
        AppText {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
            maximumLineCount: 2
            elide: Text.ElideRight
            font.pixelSize: text.length > 18 ? 56 : 76 // names are not to be cut
            font.weight: Font.Black
            font.letterSpacing: -2
            lineHeightMode: Text.FixedHeight
            lineHeight: 1.1 * font.pixelSize
            color: Theme.guestText
            text: hero.model.title
        }
        AppText {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
            maximumLineCount: 2
            elide: Text.ElideRight
            font.pixelSize: 22
            color: Theme.guestText
            topPadding: 14
            text: hero.model.slogan
        }
    }
    GuestActionButton {
        objectName: "startButton"
        anchors.horizontalCenter: parent.horizontalCenter
        anchors.bottom: parent.bottom
        anchors.bottomMargin: compact ? 0.12 * hero.height : Math.max(112, Math.min(180, 0.12 * hero.height))
        room: hero.width / hero.zoom - 40
        zoom: hero.zoom
        compact: hero.model.hasTitle
        icon.name: "camera"
        text: hero.model.buttonLabel
        subtitle: hero.model.buttonLabelEn
        onClicked: hero.model.start()
    }
}
