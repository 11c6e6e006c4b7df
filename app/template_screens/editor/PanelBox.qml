import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// One subject of the property panel.
Rectangle {
    id: box

    default property alias content: column.data
    property string title
    property bool light: false

    width: parent?.width ?? 0
    implicitHeight: column.implicitHeight + 24
    radius: Theme.radius
    color: light ? Theme.surface : Theme.page
    border.width: light ? 1 : 0
    border.color: Theme.outline

    ColumnLayout {
        id: column

        x: 12
        y: 12
        width: parent.width - 24
        spacing: 8

        AppText {
            Layout.fillWidth: true
            visible: text !== ""
            role: AppText.Label
            font.pixelSize: 13
            text: box.title
            wrapMode: Text.Wrap
        }
    }
}
