import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// A number that is changed step by step.
RowLayout {
    id: row

    required property string label
    required property real value
    property string suffix
    property real minimum: 0
    property real maximum: 1
    property real step: 0.01

    signal changed(real value)

    function format(number): string { // a typed number makes qmllint crash
        return Number.isInteger(number) ? String(number) : number.toFixed(2);
    }
    function move(by): void {
        changed(Math.min(Math.max(Math.round((value + by) * 1000) / 1000, minimum), maximum));
    }

    Layout.fillWidth: true
    spacing: 2

    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: row.label
        elide: Text.ElideRight
    }
    IconButton {
        objectName: row.objectName + "Less"
        icon.name: "minus"
        text: Texts.get("tpl_less")
        onClicked: row.move(-row.step)
    }
    AppText {
        Layout.preferredWidth: 56
        role: AppText.Label
        font.pixelSize: 12
        text: row.format(row.value) + row.suffix
        horizontalAlignment: Text.AlignHCenter
    }
    IconButton {
        objectName: row.objectName + "More"
        icon.name: "plus"
        text: Texts.get("tpl_more")
        onClicked: row.move(row.step)
    }
}
