import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

RowLayout {
    id: row

    required property string label
    required property bool value

    signal changed(bool value)

    Layout.fillWidth: true

    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: row.label
        elide: Text.ElideRight
    }
    SettingsSwitch {
        objectName: row.objectName + "Switch"
        Accessible.name: row.label
        value: row.value
        onChangeAsked: value => row.changed(value)
    }
}
