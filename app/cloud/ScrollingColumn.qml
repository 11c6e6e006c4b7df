import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// As high as what is in it, up to a limit; then that scrolls.
Flickable {
    id: view

    property real highest: 420
    default property alias content: column.data

    Layout.fillWidth: true
    implicitHeight: Math.min(column.implicitHeight, highest)
    contentHeight: column.implicitHeight
    boundsBehavior: Flickable.StopAtBounds
    clip: true
    T.ScrollBar.vertical: ScrollHandle {}

    ColumnLayout {
        id: column

        width: view.width - 12
        spacing: 12
    }
}
