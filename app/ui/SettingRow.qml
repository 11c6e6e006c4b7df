import QtQuick
import QtQuick.Layouts

// A setting's name with its control at the right.
RowLayout {
    id: row

    property string label
    property string subtitle
    default property alias trailing: control.data

    width: parent?.width ?? 0
    Layout.fillWidth: true
    spacing: 16

    ColumnLayout {
        Layout.fillWidth: true
        spacing: 2

        AppText {
            Layout.fillWidth: true
            text: row.label
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            visible: text !== ""
            role: AppText.Small
            text: row.subtitle
            wrapMode: Text.Wrap
        }
    }
    Row { // a layout here would keep the place it had before the texts found their width
        id: control

        Layout.alignment: Qt.AlignVCenter
        spacing: 8
    }
}
