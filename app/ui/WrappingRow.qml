import QtQuick
import QtQuick.Layouts

// Controls in a row that goes on below when the room ends. A plain Flow doesn't tell a layout its height in time.
Flow {
    width: parent?.width ?? 0
    Layout.fillWidth: true
    Layout.preferredHeight: childrenRect.height
    spacing: 10
}
