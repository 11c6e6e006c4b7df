import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T

// A line that opens another page; its title is `text`.
T.AbstractButton {
    id: row

    property color colour: Theme.brand
    property string subtitle

    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitWidth: 320
    implicitHeight: 56

    HoverHandler {
        cursorShape: Qt.PointingHandCursor
    }

    background: Rectangle {
        anchors.fill: parent
        anchors.margins: -4 // the texts keep the card's edge
        radius: Theme.radius
        color: row.down ? Theme.brandTint : "transparent"
        border.width: row.visualFocus ? 2 : 0
        border.color: Theme.brandDark
    }
    contentItem: RowLayout {
        spacing: 12

        Rectangle {
            implicitWidth: 36
            implicitHeight: 36
            radius: Theme.radius
            color: Qt.rgba(row.colour.r, row.colour.g, row.colour.b, 0.12)

            Icon {
                anchors.centerIn: parent
                name: row.icon.name
                size: 18
                color: row.colour
            }
        }
        ColumnLayout {
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: row.text
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                visible: text !== ""
                role: AppText.Small
                text: row.subtitle
                elide: Text.ElideRight
            }
        }
        Icon {
            name: "chevron-right"
            color: Theme.textMuted
        }
    }
}
