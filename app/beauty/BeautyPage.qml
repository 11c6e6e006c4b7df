import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Beauty

Rectangle {
    id: page

    required property BeautyPageModel model

    color: Theme.page

    PageColumn {
        anchors.fill: parent
        widest: 840

        PageHeader {
            title: Texts.get("beauty_title")
            subtitle: Texts.get("beauty_subtitle")
        }
        NoteBox {
            visible: !page.model.autoBeauty
            icon: "alert-outline"
            text: Texts.get("beauty_auto_off")
        }
        NoteBox {
            objectName: "engineMissing"
            visible: page.model.autoBeauty && !page.model.engineReady
            danger: true
            icon: "alert-outline"
            text: Texts.get("beauty_engine_missing")
        }
        SectionCard {
            icon: "auto-fix"
            title: Texts.get("beauty_presets")

            SettingRow {
                label: Texts.get("beauty_auto")
                subtitle: Texts.get("beauty_auto_hint")

                SettingsSwitch {
                    objectName: "autoBeauty"
                    value: page.model.autoBeauty
                    onChangeAsked: value => page.model.setAutoBeauty(value)
                }
            }
            SettingRow {
                label: Texts.get("beauty_preset")
                subtitle: Texts.get("beauty_preset_hint")

                DropDown {
                    objectName: "presetChoice"
                    width: 260
                    model: page.model.presetNames
                    currentIndex: page.model.currentPreset
                    displayText: currentIndex < 0 ? Texts.get("beauty_preset_none") : currentText
                    onActivated: index => page.model.choosePreset(index)
                }
            }
            SettingRow {
                label: Texts.get("beauty_preview_follow")
                subtitle: Texts.get("beauty_preview_follow_hint")

                SettingsSwitch {
                    objectName: "previewFollow"
                    value: page.model.previewFollow
                    onChangeAsked: value => page.model.setPreviewFollow(value)
                }
            }
        }
    }
}
