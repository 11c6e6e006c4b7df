import QtQuick
import QtQuick.Layouts

// A line that opens another page.
Item {
    id: row

    property string icon
    property color colour: Theme.brand
    property string title
    property string subtitle

    signal tapped

    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitWidth: 320
    implicitHeight: 56

    HoverHandler {
        cursorShape: Qt.PointingHandCursor
    }
    TapHandler {
        onTapped: row.tapped()
    }
    RowLayout {
        anchors.fill: parent
        spacing: 12

        Rectangle {
            implicitWidth: 36
            implicitHeight: 36
            radius: Theme.radius
            color: Qt.rgba(row.colour.r, row.colour.g, row.colour.b, 0.12)

            Icon {
                anchors.centerIn: parent
                name: row.icon
                size: 18
                color: row.colour
            }
        }
        ColumnLayout {
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: row.title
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
