import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// A setting with many steps: drawn along its line, or one step at a time.
ColumnLayout {
    id: stepper

    required property var row // a ParamRow

    property int pending: -1 // where the finger is
    readonly property int last: row.choices.length - 1
    readonly property int index: Math.max(0, Math.min(last, pending >= 0 ? pending : row.index))

    signal stepped(int index)

    Layout.fillWidth: true
    spacing: 4

    RowLayout {
        spacing: 10

        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            text: Texts.get("params_full_" + stepper.row.name)
            elide: Text.ElideRight
        }
        AppText {
            role: AppText.Small
            text: Texts.get("params_choices", {
                count: stepper.row.choices.length
            })
        }
        TagBadge {
            objectName: "param-" + stepper.row.name + "-value"
            text: stepper.row.choices[stepper.index] ?? ""
        }
    }
    RowLayout {
        spacing: 8

        IconButton {
            objectName: "param-" + stepper.row.name + "-less"
            enabled: stepper.index > 0
            icon.name: "minus"
            onClicked: stepper.stepped(stepper.index - 1)
        }
        ValueSlider {
            objectName: "param-" + stepper.row.name + "-slider"
            Layout.fillWidth: true
            implicitHeight: 44
            from: 0
            to: Math.max(1, stepper.last)
            stepSize: 1
            snapMode: ValueSlider.SnapAlways
            value: stepper.index
            onMoved: stepper.pending = Math.round(value)
            onSettled: if (stepper.pending >= 0) {
                const index = stepper.pending;
                stepper.pending = -1;
                stepper.stepped(index);
            }
        }
        IconButton {
            objectName: "param-" + stepper.row.name + "-more"
            enabled: stepper.index < stepper.last
            icon.name: "plus"
            onClicked: stepper.stepped(stepper.index + 1)
        }
    }
}
