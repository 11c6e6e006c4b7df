import QtQuick
import Kiosk.AiStyles
import Kiosk.Ui

// The style of one photo. Where several frames show it, guests say first which one they mean.
Item {
    id: dialog

    property real zoom: 1
    property int photo: 0
    property var frames: []
    property var frame: null

    signal chosen(string frame, string style)
    signal closed
    signal browsed

    function ask(photo: int, frames: var) {
        dialog.photo = photo;
        dialog.frames = frames;
        if (frames.length === 1)
            choose(frames[0]);
        else if (frames.length > 1)
            question.open();
    }
    function choose(frame: var) {
        dialog.frame = frame;
        picker.ask(frame.style);
    }
    function label(frame: var): string {
        return Texts.get("ai_styles_frame", {
            frame: frame.number,
            photo: dialog.photo + 1
        });
    }

    Dialog {
        id: question

        zoom: dialog.zoom
        widest: 560

        contentItem: Column {
            spacing: 16

            AppText {
                width: parent.width
                role: AppText.Title
                wrapMode: Text.Wrap
                text: Texts.get("ai_styles_which_frame", {
                    photo: dialog.photo + 1
                })
            }
            Repeater {
                model: dialog.frames

                AppButton {
                    required property var modelData

                    objectName: "frame" + modelData.number
                    width: parent.width
                    implicitHeight: 64
                    kind: AppButton.Outlined
                    font.pixelSize: 20
                    text: dialog.label(modelData)
                    onClicked: {
                        question.close();
                        dialog.choose(modelData);
                    }
                }
            }
        }
        onClosed: dialog.closed()
    }
    AiStylePicker {
        id: picker

        zoom: dialog.zoom
        title: dialog.frame ? dialog.label(dialog.frame) : ""
        hint: Texts.get("ai_styles_frame_hint")
        offersTemplate: true
        onClosed: dialog.closed()
        onBrowsed: dialog.browsed()
        onChosen: style => dialog.chosen(dialog.frame.id, style)
    }
}
