import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// A whole number that people change one by one.
RowLayout {
    id: stepper

    required property int value
    property int from: 1
    property int to: 20
    property string unit
    property string less: Texts.get("copies_less")
    property string more: Texts.get("copies_more")

    signal changed(int value)

    spacing: 4

    IconButton {
        objectName: stepper.objectName + "-minus"
        enabled: stepper.value > stepper.from
        icon.name: "minus"
        text: stepper.less
        onClicked: stepper.changed(Math.max(stepper.from, Math.min(stepper.value - 1, stepper.to)))
    }
    AppText {
        Layout.minimumWidth: 36
        role: AppText.Strong
        text: stepper.value + stepper.unit
        horizontalAlignment: Text.AlignHCenter
    }
    IconButton {
        objectName: stepper.objectName + "-plus"
        enabled: stepper.value < stepper.to
        icon.name: "plus"
        text: stepper.more
        onClicked: stepper.changed(Math.max(stepper.from, Math.min(stepper.value + 1, stepper.to)))
    }
}
