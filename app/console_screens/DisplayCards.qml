import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.ConsoleScreens

// How the booth's screen stands, and how guests see themselves on it.
Column {
    id: cards

    required property DisplayModel model

    width: parent.width
    spacing: Theme.gap

    component Remark: AppText {
        Layout.fillWidth: true
        role: AppText.Small
        wrapMode: Text.Wrap
    }

    SectionCard {
        icon: "screen-rotation"
        title: Texts.get("layout_title", "屏幕布局")
        subtitle: Texts.get("layout_subtitle", "按设备摆放方式，选择适合的操作界面")

        OptionSelector {
            objectName: "layout"
            options: ["landscape", "portrait"]
            labels: ({
                    landscape: Texts.get("layout_landscape", "横版布局"),
                    portrait: Texts.get("layout_portrait", "竖版布局")
                })
            value: options[cards.model.layout]
            onChosen: option => cards.model.layout = options.indexOf(option)
        }
        Remark {
            text: Texts.get("layout_notice", "仅调整软件界面布局，不改变照片比例、模板尺寸与打印设置。屏幕实际旋转请在系统显示设置中完成；布局与屏幕方向不同时按比例完整显示。下次启动会记住这台设备的选择。")
        }
    }
    SectionCard {
        icon: "crop-free"
        title: Texts.get("preview_settings_title", "相机预览显示")

        AppText {
            role: AppText.Label
            text: Texts.get("preview_scale_title", "画面范围")
        }
        OptionSelector {
            objectName: "preview-scale"
            options: ["auto", "fill", "complete"]
            labels: ({
                    auto: Texts.get("preview_scale_auto", "自动适配"),
                    fill: Texts.get("preview_scale_fill", "铺满屏幕"),
                    complete: Texts.get("preview_scale_complete", "完整画面")
                })
            value: options[cards.model.previewScale]
            onChosen: option => cards.model.previewScale = options.indexOf(option)
        }
        Remark {
            text: Texts.get("preview_scale_hint", "自动适配：欢迎页、选模板及收起侧栏时铺满；展开拍摄侧栏时完整取景。铺满会裁切边缘，但不会拉伸人物，也不改变成片。")
        }
        AppText {
            role: AppText.Label
            text: Texts.get("preview_rotation_title", "相机预览方向")
        }
        OptionSelector {
            objectName: "preview-rotation"
            options: ["source", "clockwise", "upsideDown", "counterClockwise"]
            labels: ({
                    source: Texts.get("preview_rotation_source", "跟随相机输出"),
                    clockwise: Texts.get("preview_rotation_right", "顺时针 90°"),
                    upsideDown: Texts.get("preview_rotation_down", "旋转 180°"),
                    counterClockwise: Texts.get("preview_rotation_left", "逆时针 90°")
                })
            value: options[cards.model.previewRotation]
            onChosen: option => cards.model.previewRotation = options.indexOf(option)
        }
        Remark {
            text: Texts.get("preview_rotation_hint", "按相机输出帧的方向和比例显示；部分相机竖拍时 USB 仍输出横向画面，需要手动旋转预览。此设置只改变屏幕显示，不改变照片旋转、模板和打印。")
        }
    }
}
