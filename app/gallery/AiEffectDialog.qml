import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.AiStyles
import Kiosk.Ui
import Kiosk.Gallery

// Each frame of a print in a style of its own. A frame is chosen on the print or by its name; nobody has to wait for
// its picture.
Dialog {
    id: dialog

    required property AiEffectModel model

    property int selected: 0

    // When the picture comes, a finger may be on its way to the button that leads to the camera: it still does.
    readonly property bool painting: model.painting
    readonly property bool leads: painting || (arrived.running && model.edited)
    readonly property Timer arrived: Timer {
        interval: 1000
    }

    function nameOf(frame: int): string {
        const photo = model.frames[frame].photo;
        return model.composed ? Texts.get("ai_styles_frame", {
            frame: frame + 1,
            photo: photo
        }) : Texts.get("ai_effect_photo", {
            photo: photo
        });
    }
    function choose(frame: int) {
        if (model.painting)
            return;
        selected = frame;
        (styles.make() as AiStylePicker).ask(model.styles[frame]);
    }

    widest: 1100
    height: Math.min(760, room.height)
    closePolicy: painting || model.edited ? T.Popup.NoAutoClose : T.Popup.CloseOnEscape
    onPaintingChanged: {
        if (!painting)
            arrived.restart();
    }

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            spacing: 12

            Icon {
                name: "auto-fix"
                size: 28
                color: Theme.brand
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Heading
                text: Texts.get("compose_ai")
            }
            AppButton {
                objectName: "closeEffect"
                kind: dialog.leads ? AppButton.Outlined : AppButton.Plain
                icon.name: dialog.leads ? "camera" : "close"
                text: Texts.get(dialog.leads ? "ai_effect_to_background" : "action_close")
                onClicked: dialog.leads ? dialog.model.leave() : dialog.close()
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get(dialog.model.composed ? "ai_effect_hint" : "ai_effect_hint_photo")
            wrapMode: Text.Wrap
        }
        Item {
            id: space

            Layout.fillWidth: true
            Layout.fillHeight: true

            PictureView {
                id: print

                anchors.centerIn: parent
                width: Math.min(space.width, space.height * dialog.model.shape)
                height: width / dialog.model.shape
                picture: dialog.model.picture

                Repeater {
                    model: dialog.model.composed ? dialog.model.frames : []
                    delegate: T.AbstractButton {
                        id: frame

                        required property var modelData
                        required property int index

                        objectName: "effectFrame-" + index
                        x: modelData.rect.x * print.width
                        y: modelData.rect.y * print.height
                        width: modelData.rect.width * print.width
                        height: modelData.rect.height * print.height
                        enabled: !dialog.model.painting
                        onClicked: dialog.selected = index
                        onDoubleClicked: dialog.choose(index)

                        Accessible.name: dialog.nameOf(index)

                        background: Rectangle {
                            color: "transparent"
                            border.width: dialog.selected === frame.index ? 2 : 0
                            border.color: Theme.guestText
                        }
                    }
                }
            }
            Rectangle {
                anchors.fill: print
                visible: dialog.model.painting
                color: "#99000000"
            }
            PaintingNote {
                anchors.centerIn: print
                visible: dialog.model.painting
                leaveText: Texts.get("ai_effect_leave")
                onLeave: dialog.model.leave()
            }
        }
        WrappingRow {
            spacing: 8

            Repeater {
                model: dialog.model.frames
                delegate: FilterChip {
                    required property int index

                    objectName: "effectChip-" + index
                    enabled: !dialog.model.painting
                    text: dialog.nameOf(index)
                    selected: dialog.selected === index
                    onClicked: dialog.selected = index
                }
            }
            AppText {
                readonly property string style: dialog.model.styles[dialog.selected] ?? "none"

                objectName: "effectStyle"
                height: 44
                verticalAlignment: Text.AlignVCenter
                role: AppText.Label
                text: Texts.get(style === "none" ? "ai_effect_original" : "ai_style_" + style)
            }
            AppButton {
                objectName: "chooseEffect"
                kind: AppButton.Outlined
                enabled: !dialog.model.painting && dialog.model.frames.length > 0
                icon.name: "auto-fix"
                text: Texts.get("ai_effect_choose")
                onClicked: dialog.choose(dialog.selected)
            }
            AppButton {
                objectName: "applyEffect"
                enabled: !dialog.model.painting && dialog.model.edited
                text: Texts.get("action_apply")
                onClicked: dialog.model.apply()
            }
        }
        DialogOnDemand {
            id: styles

            sourceComponent: AiStylePicker {
                title: Texts.get("ai_effect_of", {
                    frame: dialog.nameOf(dialog.selected)
                })
                hint: Texts.get("ai_effect_of_hint")
                onChosen: style => dialog.model.choose(dialog.selected, style)
            }
        }
    }
}
