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

        PageHeader {
            title: Texts.get("beauty_title", "美颜与滤镜")
            subtitle: Texts.get("beauty_subtitle", "宾客的照片在拍摄后自动修饰，原图始终保留")
        }
        NoteBox {
            visible: !page.model.autoBeauty
            icon: "alert-outline"
            text: Texts.get("beauty_auto_off", "「自动美颜」未开启，拍摄的成片不会应用美颜")
        }
        NoteBox {
            objectName: "engineMissing"
            visible: page.model.autoBeauty && !page.model.engineReady
            danger: true
            icon: "alert-outline"
            text: Texts.get("beauty_engine_missing", "人脸识别引擎未就绪，面部美颜暂未生效。请上传运行日志供技术支持排查。")
        }
        SectionCard {
            icon: "auto-fix"
            title: Texts.get("beauty_presets", "预设")

            SettingRow {
                label: Texts.get("beauty_auto", "自动美颜")
                subtitle: Texts.get("beauty_auto_hint", "打印和相册使用修饰后的照片")

                SettingsSwitch {
                    objectName: "autoBeauty"
                    value: page.model.autoBeauty
                    onChangeAsked: value => page.model.setAutoBeauty(value)
                }
            }
            SettingRow {
                label: Texts.get("beauty_preset", "美颜预设")
                subtitle: Texts.get("beauty_preset_hint", "选择预设会同时开启自动美颜")

                DropDown {
                    objectName: "presetChoice"
                    width: 260
                    model: page.model.presetNames
                    currentIndex: page.model.currentPreset
                    displayText: currentIndex < 0 ? Texts.get("beauty_preset_none", "未选择") : currentText
                    onActivated: index => page.model.choosePreset(index)
                }
            }
            SettingRow {
                label: Texts.get("beauty_preview_follow", "预览跟随美颜")
                subtitle: Texts.get("beauty_preview_follow_hint", "关闭后实时取景显示相机原始画面")

                SettingsSwitch {
                    objectName: "previewFollow"
                    value: page.model.previewFollow
                    onChangeAsked: value => page.model.setPreviewFollow(value)
                }
            }
        }
    }
}
