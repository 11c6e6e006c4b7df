import QtQuick
import QtQuick.Layouts
import Kiosk.ConsoleScreens
import Kiosk.Ui

// What guests hear and wait for during a session.
SectionCard {
    id: card

    required property CaptureSettingsModel model

    readonly property var voices: model.voicePacks

    icon: "camera"
    title: Texts.get("settings_capture")
    subtitle: Texts.get("settings_capture_en")

    Column { // a layout would keep the heights that texts have before they find their width
        Layout.fillWidth: true
        spacing: 16

        SettingRow {
            label: Texts.get("settings_countdown_default")
            subtitle: card.model.countdown + "s"

            OptionSelector {
                objectName: "countdown"
                options: [0, 3, 5, 10]
                labels: ({
                        0: "0s",
                        3: "3s",
                        5: "5s",
                        10: "10s"
                    })
                value: card.model.countdown
                onChosen: seconds => card.model.chooseCountdown(seconds)
            }
        }
        FlowTimingPanel {
            model: card.model.timing
        }
        Line {}
        SettingRow {
            label: Texts.get("settings_sound_effect")
            subtitle: Texts.get("settings_sound_hint")

            SettingsSwitch {
                objectName: "sound"
                value: card.model.sound
                onChangeAsked: on => card.model.switchSound(on)
            }
        }
        SettingRow {
            label: Texts.get("settings_voice")
            subtitle: Texts.get("settings_voice_hint")

            SettingsSwitch {
                objectName: "voice"
                value: card.model.voice
                onChangeAsked: on => card.model.switchVoice(on)
            }
        }
        SettingRow {
            label: Texts.get("settings_voice_style")
            subtitle: Texts.get("voice_" + card.model.voicePack + "_hint")

            DropDown {
                function followChoice() {
                    currentIndex = Qt.binding(() => card.voices.indexOf(card.model.voicePack));
                }

                objectName: "voicePack"
                implicitWidth: 180
                model: card.voices.map(pack => Texts.get("voice_" + pack))
                currentIndex: card.voices.indexOf(card.model.voicePack)
                onActivated: index => {
                    card.model.chooseVoice(card.voices[index]);
                    followChoice();
                }
                onModelChanged: followChoice() // in another language it would begin with its first row
            }
        }
        SettingRow {
            label: Texts.get("settings_audio_preview")
            subtitle: Texts.get("settings_audio_hint")

            AppButton {
                objectName: "listen"
                kind: AppButton.Outlined
                icon.name: "volume-high"
                text: Texts.get("settings_audio_open")
                onClicked: (listening.make() as ListenDialog).open()
            }
        }
    }
    DialogOnDemand {
        id: listening

        sourceComponent: ListenDialog {
            model: card.model
        }
    }
}
