import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// Any colour with its opacity, as "#AARRGGBB".
Dialog {
    id: dialog

    property real hue: 0 // all four from 0 to 1
    property real saturation: 0
    property real brightness: 1
    property real opacityShare: 1

    readonly property color current: Qt.hsva(hue, saturation, brightness, opacityShare)

    signal chosen(string colour)

    function named(colour: color): string {
        const hex = share => Math.round(share * 255).toString(16).toUpperCase().padStart(2, "0");
        return "#" + hex(colour.a) + hex(colour.r) + hex(colour.g) + hex(colour.b);
    }
    function take(colour: color): void {
        hue = Math.max(colour.hsvHue, 0); // greys have none
        saturation = colour.hsvSaturation;
        brightness = colour.hsvValue;
        opacityShare = colour.a;
    }
    function ask(colour: string): void {
        take(Qt.color(colour));
        open();
    }
    function takeTyped(): void {
        const digits = field.text.trim().replace(/#/g, "");
        const valid = /^([0-9A-Fa-f]{2})?[0-9A-Fa-f]{6}$/.test(digits);
        field.problem = valid ? "" : Texts.get("colour_wrong");
        if (valid)
            take(Qt.color("#" + (digits.length === 6 ? "FF" : "") + digits));
        field.text = valid ? named(current) : field.text;
    }

    widest: 328
    onCurrentChanged: {
        field.text = named(current);
        field.problem = "";
    }

    component Strip: Item {
        id: strip

        required property string label
        required property real share
        default property alias ground: place.data

        signal moved(real share)

        Layout.fillWidth: true
        implicitHeight: 36

        AppText {
            width: 48
            anchors.verticalCenter: parent.verticalCenter
            role: AppText.Small
            text: strip.label
        }
        Item {
            id: place

            x: 48
            width: parent.width - 48
            height: 16
            anchors.verticalCenter: parent.verticalCenter
        }
        Rectangle {
            x: place.x + strip.share * place.width - 3
            width: 6
            height: 22
            anchors.verticalCenter: parent.verticalCenter
            radius: 2
            color: "white"
            border.color: "#66000000"
        }
        MouseArea {
            function point(x): void {
                strip.moved(Math.max(0, Math.min(x / width, 1)));
            }

            x: place.x
            width: place.width
            height: parent.height
            preventStealing: true
            onPressed: mouse => point(mouse.x)
            onPositionChanged: mouse => point(mouse.x)
        }
    }

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            role: AppText.Section
            text: Texts.get("colour_title")
        }
        Rectangle {
            id: square

            objectName: "colourSquare"
            Layout.fillWidth: true
            implicitHeight: 150
            radius: 4
            color: Qt.hsva(dialog.hue, 1, 1, 1)

            Rectangle {
                anchors.fill: parent
                radius: 4
                gradient: Gradient {
                    orientation: Gradient.Horizontal
                    GradientStop {
                        position: 0
                        color: "white"
                    }
                    GradientStop {
                        position: 1
                        color: "#00FFFFFF"
                    }
                }
            }
            Rectangle {
                anchors.fill: parent
                radius: 4
                border.color: "#22000000"
                gradient: Gradient {
                    GradientStop {
                        position: 0
                        color: "#00000000"
                    }
                    GradientStop {
                        position: 1
                        color: "black"
                    }
                }
            }
            Rectangle {
                x: dialog.saturation * parent.width - 8
                y: (1 - dialog.brightness) * parent.height - 8
                width: 16
                height: 16
                radius: 8
                color: Qt.hsva(dialog.hue, dialog.saturation, dialog.brightness, 1)
                border.width: 2
                border.color: "white"
            }
            MouseArea {
                function point(mouse): void {
                    dialog.saturation = Math.max(0, Math.min(mouse.x / width, 1));
                    dialog.brightness = 1 - Math.max(0, Math.min(mouse.y / height, 1));
                }

                anchors.fill: parent
                preventStealing: true
                onPressed: mouse => point(mouse)
                onPositionChanged: mouse => point(mouse)
            }
        }
        Strip {
            label: Texts.get("colour_hue")
            share: dialog.hue
            onMoved: share => dialog.hue = share

            Rectangle {
                anchors.fill: parent
                radius: 4
                gradient: Gradient {
                    orientation: Gradient.Horizontal
                    GradientStop {
                        position: 0
                        color: "#FF0000"
                    }
                    GradientStop {
                        position: 1 / 6
                        color: "#FFFF00"
                    }
                    GradientStop {
                        position: 2 / 6
                        color: "#00FF00"
                    }
                    GradientStop {
                        position: 3 / 6
                        color: "#00FFFF"
                    }
                    GradientStop {
                        position: 4 / 6
                        color: "#0000FF"
                    }
                    GradientStop {
                        position: 5 / 6
                        color: "#FF00FF"
                    }
                    GradientStop {
                        position: 1
                        color: "#FF0000"
                    }
                }
            }
        }
        Strip {
            id: opacityStrip

            readonly property color full: Qt.hsva(dialog.hue, dialog.saturation, dialog.brightness, 1)

            label: Texts.get("colour_opacity")
            share: dialog.opacityShare
            onMoved: share => dialog.opacityShare = share

            Rectangle {
                anchors.fill: parent
                radius: 4
                color: "#E5E5E5"
            }
            Rectangle {
                anchors.fill: parent
                radius: 4
                gradient: Gradient {
                    orientation: Gradient.Horizontal
                    GradientStop {
                        position: 0
                        color: Qt.rgba(opacityStrip.full.r, opacityStrip.full.g, opacityStrip.full.b, 0)
                    }
                    GradientStop {
                        position: 1
                        color: opacityStrip.full
                    }
                }
            }
        }
        RowLayout {
            spacing: 8

            Rectangle {
                Layout.alignment: Qt.AlignTop
                implicitWidth: 42
                implicitHeight: 42
                radius: 6
                color: dialog.current
                border.color: Theme.outline
            }
            InputField {
                id: field

                objectName: "colourText"
                Layout.fillWidth: true
                placeholder: "#AARRGGBB"
                onAccepted: dialog.takeTyped()
            }
            AppButton {
                Layout.alignment: Qt.AlignTop
                kind: AppButton.Plain
                text: Texts.get("colour_apply")
                onClicked: dialog.takeTyped()
            }
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "takeColour"
                text: Texts.get("action_confirm")
                onClicked: {
                    dialog.close();
                    dialog.chosen(dialog.named(dialog.current));
                }
            }
        }
    }
}
