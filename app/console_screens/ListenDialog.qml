import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.ConsoleScreens
import Kiosk.Ui

// Everything that the booth says and plays, to listen to.
Dialog {
    id: dialog

    required property CaptureSettingsModel model

    readonly property var cues: ["welcome", "templateSelect", "captureReady", "countdown3", "countdown2", "countdown1", "photoReview", "retake", "processing", "processed", "qrcodeShow", "videoQrcode", "printReady", "printSubmitted", "printQueued", "printFailed", "gallery", "captureFailed", "composeFailed", "cameraUnavailable", "videoReady", "videoSaved"]
    readonly property var sounds: ["enter", "select", "tick", "shutter", "review", "processing", "success", "qrcode", "print", "error"]

    widest: 660
    height: Math.min(implicitHeight, room.height)

    component Choices: WrappingRow {
        id: choices

        required property var names
        required property string prefix

        signal chosen(string name)

        spacing: 8

        Repeater {
            model: dialog.visible ? choices.names : []
            delegate: AppButton {
                required property string modelData

                objectName: choices.prefix + modelData
                kind: AppButton.Outlined
                minimumWidth: 0
                horizontalPadding: 14
                text: Texts.get(choices.prefix + modelData.toLowerCase())
                onClicked: choices.chosen(modelData)
            }
        }
    }

    contentItem: ColumnLayout {
        spacing: 16

        AppText {
            Layout.fillWidth: true
            role: AppText.Heading
            text: Texts.get("audio_title", {
                voice: Texts.get("voice_" + dialog.model.voicePack)
            })
            elide: Text.ElideRight
        }
        Flickable {
            Layout.fillWidth: true
            Layout.fillHeight: true
            implicitHeight: lists.height
            contentHeight: lists.height
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}

            Column {
                id: lists

                width: parent.width
                spacing: 12

                AppText {
                    role: AppText.Label
                    text: Texts.get("audio_voices")
                }
                Choices {
                    prefix: "cue_"
                    names: dialog.cues
                    onChosen: name => dialog.model.playCue(name)
                }
                AppText {
                    role: AppText.Label
                    text: Texts.get("audio_sounds")
                }
                Choices {
                    prefix: "sound_"
                    names: dialog.sounds
                    onChosen: name => dialog.model.playSound(name)
                }
            }
        }
        AppButton {
            Layout.alignment: Qt.AlignRight
            focus: true
            text: Texts.get("action_close")
            onClicked: dialog.close()
        }
    }
}
