import QtQuick
import QtQuick.Templates as T

// The one large button of a guests' page.
T.Button {
    id: control

    property string subtitle
    property string trailingIcon: "arrow-right"

    readonly property bool narrow: width < 500

    implicitWidth: Math.min(540, parent?.width ?? 540)
    implicitHeight: 144
    horizontalPadding: narrow ? 20 : 30
    scale: down ? 0.97 : 1

    Behavior on scale {
        NumberAnimation {
            duration: 200
            easing.type: Easing.OutCubic
        }
    }

    contentItem: Item {
        IconDisc {
            id: leading

            anchors.verticalCenter: parent.verticalCenter
            size: 76
            icon: control.icon.name
            color: control.enabled ? Theme.brand : Theme.textMuted
        }
        Column {
            anchors.left: leading.right
            anchors.right: trailing.left
            anchors.margins: control.narrow ? 12 : 20
            anchors.verticalCenter: parent.verticalCenter
            spacing: 4

            AppText {
                width: parent.width
                role: AppText.Title
                font.weight: Font.ExtraBold
                text: control.text
                elide: Text.ElideRight
            }
            AppText {
                width: parent.width
                visible: text !== ""
                role: AppText.Small
                font.weight: Font.Bold
                font.capitalization: Font.AllUppercase
                font.letterSpacing: 1.2
                text: control.subtitle
                color: control.enabled ? Theme.brand : Theme.textMuted
                elide: Text.ElideRight
            }
        }
        IconDisc {
            id: trailing

            anchors.right: parent.right
            anchors.verticalCenter: parent.verticalCenter
            size: 56
            icon: control.trailingIcon
            color: control.enabled ? Theme.brand : Theme.textMuted
        }
    }
    background: Rectangle {
        radius: 28
        color: control.down ? Theme.brandTint : "#F7FFFFFF"
        border.color: "#33FFFFFF"

        Rectangle {
            z: -1
            anchors.fill: parent
            anchors.topMargin: 6
            anchors.bottomMargin: -6
            radius: parent.radius
            color: "#33000000"
        }
    }

    component IconDisc: Rectangle {
        property int size
        property string icon

        width: size
        height: size
        radius: size / 2

        Icon {
            anchors.centerIn: parent
            name: parent.icon
            size: Math.round(0.45 * parent.size)
            color: "white"
        }
    }
}
