import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// The large button that takes guests on. `compact` makes it a pill as wide as its text.
T.Button {
    id: control

    property string subtitle
    property string trailingIcon: "arrow-right"
    property bool compact: false
    property real room: 540
    property real zoom: 1 // on large screens

    readonly property bool narrow: room < 500

    component Badge: Rectangle {
        id: badge

        property string icon
        property int iconSize

        anchors.verticalCenter: parent.verticalCenter
        height: width
        radius: width / 2
        color: !control.enabled ? Theme.textMuted : control.down ? Theme.brandDark : Theme.brand

        Icon {
            anchors.centerIn: parent
            name: badge.icon
            size: badge.iconSize
            color: Theme.brandText
        }
    }

    implicitWidth: compact ? Math.min(room, leftPadding + rightPadding + 76 + 24 + Math.max(title.implicitWidth, translation.implicitWidth) + 24 + 56) : narrow ? room : 540
    implicitHeight: compact ? 132 : 144
    horizontalPadding: compact ? 48 : narrow ? 20 : 30
    scale: down ? 0.97 * zoom : zoom
    transformOrigin: Item.Bottom

    Behavior on scale {
        enabled: control.pressed || control.hovered

        NumberAnimation {
            duration: 200
            easing.type: Easing.OutCubic
        }
    }

    contentItem: Item {
        Badge {
            id: leading

            width: 76
            icon: control.icon.name
            iconSize: 34
        }
        Column {
            id: words

            anchors.left: leading.right
            anchors.leftMargin: 24
            anchors.right: trailing.left
            anchors.rightMargin: 18
            anchors.verticalCenter: parent.verticalCenter
            spacing: 4

            AppText {
                id: title

                width: parent.width
                font.pixelSize: 34
                font.weight: Font.ExtraBold
                fontSizeMode: Text.HorizontalFit
                minimumPixelSize: 22
                elide: Text.ElideRight
                text: control.text
            }
            AppText {
                id: translation

                width: parent.width
                font.pixelSize: 14
                font.weight: Font.Bold
                font.letterSpacing: 1.2
                color: control.enabled ? Theme.brandDark : Theme.textMuted
                elide: Text.ElideRight
                text: control.subtitle.toUpperCase()
            }
        }
        Badge {
            id: trailing

            anchors.right: parent.right
            width: 56
            icon: control.trailingIcon
            iconSize: 26
        }
    }
    background: Rectangle {
        radius: control.compact ? 20 : 18
        color: control.down ? "#FFF8F0" : "#EBFFF8F0"
        border.width: control.visualFocus ? 2 : 1
        border.color: control.visualFocus ? Theme.brand : "#61FFFFFF"
    }
}
