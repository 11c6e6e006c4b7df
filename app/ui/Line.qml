import QtQuick
import QtQuick.Layouts

// Divides two parts of a card or a dialog.
Rectangle {
    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitHeight: 1
    color: Theme.outline
}
