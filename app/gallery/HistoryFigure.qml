import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// One sum above the history.
Rectangle {
    id: card

    required property string key
    required property string icon
    required property color colour
    required property double figure

    implicitHeight: 88
    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    RowLayout {
        anchors.fill: parent
        anchors.margins: 20
        spacing: 16

        Rectangle {
            Layout.preferredWidth: 44
            Layout.preferredHeight: 44
            radius: 10
            color: card.colour

            Icon {
                anchors.centerIn: parent
                name: card.icon
                size: 22
                color: "white"
            }
        }
        Column {
            Layout.fillWidth: true

            AppText {
                width: parent.width
                role: AppText.Label
                text: Texts.get(card.key)
                elide: Text.ElideRight
            }
            AppText {
                width: parent.width
                role: AppText.Small
                text: Texts.get(card.key + "_en")
                elide: Text.ElideRight
            }
        }
        AppText {
            role: AppText.Heading
            font.pixelSize: 28
            text: card.figure
            color: card.colour
        }
    }
}
