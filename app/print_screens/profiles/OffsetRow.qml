import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// How far a photo lies from the middle, in millimetres.
RowLayout {
    id: row

    required property string label
    required property int value

    signal changed(int value)

    spacing: 12

    AppText {
        Layout.preferredWidth: 72
        text: row.label
    }
    ValueSlider {
        objectName: row.objectName
        Layout.fillWidth: true
        from: -50
        to: 50
        stepSize: 1
        value: row.value
        onMoved: row.changed(Math.round(value))
    }
    AppText {
        Layout.preferredWidth: 40
        role: AppText.Label
        text: row.value === 0 ? Texts.get("offset_centre") : (row.value > 0 ? "+" : "") + row.value
        horizontalAlignment: Text.AlignRight
    }
}
