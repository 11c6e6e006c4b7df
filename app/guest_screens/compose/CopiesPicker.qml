import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// How many prints: step by step, or one of the usual numbers at once.
ColumnLayout {
    id: picker

    required property int copies
    required property int most

    signal chosen(int copies)

    spacing: 12

    RowLayout {
        AppText {
            Layout.fillWidth: true
            font.pixelSize: 20
            text: Texts.get("compose_copies")
        }
        Step {
            objectName: "copiesMinus"
            hint: Texts.get("compose_decrease")
            enabled: picker.copies > 1
            icon.name: "minus"
            onClicked: picker.chosen(picker.copies - 1)
        }
        AppText {
            objectName: "copiesCount"
            Layout.preferredWidth: 76
            role: AppText.Heading
            text: Texts.get("compose_copy_count", {
                count: picker.copies
            })
            horizontalAlignment: Text.AlignHCenter
        }
        Step {
            objectName: "copiesPlus"
            hint: Texts.get("compose_increase")
            enabled: picker.copies < picker.most
            icon.name: "plus"
            onClicked: picker.chosen(picker.copies + 1)
        }
    }
    RowLayout {
        spacing: 10

        Repeater {
            model: [1, 2, 3, 5]

            AppButton {
                id: choice

                required property int modelData
                readonly property bool selected: modelData === picker.copies

                objectName: "copies" + modelData
                Layout.fillWidth: true
                Layout.preferredWidth: 1
                implicitWidth: 0
                implicitHeight: 52
                horizontalPadding: 4
                kind: AppButton.Outlined
                font.pixelSize: 18
                text: Texts.get("compose_copy_count", {
                    count: modelData
                })
                background: Rectangle {
                    radius: Theme.radius
                    color: choice.selected || choice.down ? Theme.brandTint : Theme.surface
                    border.width: choice.selected ? 2 : 1
                    border.color: choice.selected ? Theme.brand : Theme.outline
                }
                onClicked: picker.chosen(modelData)
            }
        }
    }

    component Step: AppButton {
        id: step

        property string hint

        implicitWidth: 56
        implicitHeight: 56
        horizontalPadding: 0
        once: false
        kind: AppButton.Outlined
        font.pixelSize: 22

        Hint {
            visible: step.hovered
            text: step.hint
        }
    }
}
