import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// A setting with few choices, all in sight. The chosen one moves when the camera has taken it.
ColumnLayout {
    id: chips

    required property var row // a ParamRow

    signal chosen(int index)

    Layout.fillWidth: true
    spacing: 8

    AppText {
        role: AppText.Label
        text: Texts.get("params_full_" + chips.row.name)
    }
    WrappingRow {
        spacing: 8

        Repeater {
            model: chips.row.choices

            AppButton {
                id: chip

                required property string modelData
                required property int index
                readonly property bool selected: index === chips.row.index

                objectName: "param-" + chips.row.name + "-" + index
                implicitHeight: 44
                minimumWidth: 44
                horizontalPadding: 14
                font.pixelSize: 13
                kind: AppButton.Outlined
                ink: selected ? Theme.brandDark : Theme.text
                text: modelData
                onClicked: chips.chosen(index)

                Accessible.role: Accessible.RadioButton
                Accessible.checked: selected
                Accessible.name: Texts.get("params_full_" + chips.row.name) + " " + modelData

                background: Rectangle {
                    radius: height / 2
                    color: chip.selected || chip.down ? Theme.brandTint : Theme.surface
                    border.width: chip.visualFocus ? 2 : 1
                    border.color: chip.selected || chip.visualFocus ? Theme.brand : Theme.outline
                }
            }
        }
    }
}
