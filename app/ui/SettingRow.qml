import QtQuick
import QtQuick.Layouts

// A setting's name with its control at the right.
Item { // as a layout it would keep the place that the control had before the texts found their width
    id: row

    property string label
    property string subtitle
    default property alias trailing: control.data

    width: parent?.width ?? 0
    implicitWidth: texts.implicitWidth + 16 + control.width
    implicitHeight: Math.max(texts.implicitHeight, control.height)
    Layout.fillWidth: true

    ColumnLayout {
        id: texts

        anchors.left: parent.left
        anchors.right: control.left
        anchors.rightMargin: 16
        anchors.verticalCenter: parent.verticalCenter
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
    Row {
        id: control

        anchors.right: parent.right
        anchors.verticalCenter: parent.verticalCenter
        spacing: 8
    }
}
