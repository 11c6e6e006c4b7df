import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// A colour as elements keep it: a number 0xAARRGGBB.
ColumnLayout {
    id: row

    required property string label
    required property real value

    readonly property var presets: [0xFFFFFFFF, 0xFF111111, 0xFF6B6B6B, 0xFFC5A55A, 0xFF8B7332, 0xFFF9F3E3, 0xFFE5D5A8, 0xFF0A8C4D, 0xFF2563EB, 0xFFC2410C, 0xFFB45309, 0xFFD9480F]

    signal changed(real value)

    function named(colour): string {
        return "#" + colour.toString(16).toUpperCase().padStart(8, "0");
    }

    Layout.fillWidth: true
    spacing: 4

    AppText {
        role: AppText.Small
        text: row.label
    }
    Flow {
        Layout.fillWidth: true
        Layout.preferredHeight: childrenRect.height
        spacing: 0

        Repeater {
            model: row.presets

            delegate: T.AbstractButton {
                id: swatch

                required property real modelData
                readonly property bool chosen: modelData === row.value

                objectName: row.objectName + row.named(modelData)
                implicitWidth: 38
                implicitHeight: 38
                padding: 5
                text: row.named(modelData)
                onClicked: row.changed(modelData)

                contentItem: Rectangle {
                    radius: 6
                    color: swatch.text
                    border.width: swatch.chosen || swatch.visualFocus ? 2 : 1
                    border.color: swatch.chosen || swatch.visualFocus ? Theme.brand : Theme.trackOff

                    Icon {
                        anchors.centerIn: parent
                        visible: swatch.chosen
                        name: "check"
                        size: 16
                        color: parent.color.hslLightness > 0.6 ? Theme.text : "white"
                    }
                }
                Hint {
                    visible: swatch.hovered
                    text: swatch.text
                }
            }
        }
        IconButton {
            objectName: row.objectName + "Custom"
            implicitWidth: 38
            implicitHeight: 38
            icon.name: "eyedropper"
            text: Texts.get("tpl_custom_colour")
            onClicked: picker.ask(row.named(row.value))
        }
    }
    ColorPickerDialog {
        id: picker

        onChosen: colour => row.changed(parseInt(colour.slice(1), 16))
    }
}
