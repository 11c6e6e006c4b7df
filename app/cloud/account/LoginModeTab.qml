import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// One of the two forms of the login.
T.AbstractButton {
    id: tab

    required property bool selected

    Layout.fillWidth: true
    Layout.fillHeight: true
    Layout.preferredWidth: 1

    Accessible.role: Accessible.PageTab
    Accessible.checked: selected

    contentItem: Text {
        text: tab.text
        textFormat: Text.PlainText
        font.pixelSize: 14
        font.weight: tab.selected ? Font.DemiBold : Font.Medium
        color: tab.selected ? Theme.brand : Theme.textSecondary
        horizontalAlignment: Text.AlignHCenter
        verticalAlignment: Text.AlignVCenter
    }
    background: Rectangle {
        radius: Theme.radius
        color: tab.selected ? Theme.surface : "transparent"
        border.width: tab.visualFocus ? 2 : 0
        border.color: Theme.brandDark
    }
}
