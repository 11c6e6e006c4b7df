import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

RowLayout {
    id: row

    required property string label
    required property string value

    Layout.fillWidth: true

    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: row.label
    }
    AppText {
        role: AppText.Small
        font.weight: Font.DemiBold
        text: row.value
        color: Theme.text
    }
}
