import QtQuick
import QtQuick.Layouts

RowLayout {
    id: row

    property string icon
    property string label
    property string value

    Layout.fillWidth: true
    spacing: 8

    Icon {
        visible: row.icon !== ""
        name: row.icon
        size: 16
        color: Theme.textSecondary
    }
    AppText {
        role: AppText.Secondary
        text: row.label
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Secondary
        text: row.value
        color: Theme.text
        horizontalAlignment: Text.AlignRight
        wrapMode: Text.Wrap
        maximumLineCount: 2
        elide: Text.ElideRight
    }
}
