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
        title: Texts.get("layout_title")
        subtitle: Texts.get("layout_subtitle")

        OptionSelector {
            objectName: "layout"
            options: ["landscape", "portrait"]
            labels: ({
                    landscape: Texts.get("layout_landscape"),
                    portrait: Texts.get("layout_portrait")
                })
            value: options[cards.model.layout]
            onChosen: option => cards.model.layout = options.indexOf(option)
        }
        Remark {
            text: Texts.get("layout_notice")
        }
    }
    SectionCard {
        icon: "crop-free"
        title: Texts.get("preview_settings_title")

        AppText {
            role: AppText.Label
            text: Texts.get("preview_scale_title")
        }
        OptionSelector {
            objectName: "preview-scale"
            options: ["auto", "fill", "complete"]
            labels: ({
                    auto: Texts.get("preview_scale_auto"),
                    fill: Texts.get("preview_scale_fill"),
                    complete: Texts.get("preview_scale_complete")
                })
            value: options[cards.model.previewScale]
            onChosen: option => cards.model.previewScale = options.indexOf(option)
        }
        Remark {
            text: Texts.get("preview_scale_hint")
        }
        AppText {
            role: AppText.Label
            text: Texts.get("preview_rotation_title")
        }
        OptionSelector {
            objectName: "preview-rotation"
            options: ["source", "clockwise", "upsideDown", "counterClockwise"]
            labels: ({
                    source: Texts.get("preview_rotation_source"),
                    clockwise: Texts.get("preview_rotation_right"),
                    upsideDown: Texts.get("preview_rotation_down"),
                    counterClockwise: Texts.get("preview_rotation_left")
                })
            value: options[cards.model.previewRotation]
            onChosen: option => cards.model.previewRotation = options.indexOf(option)
        }
        Remark {
            text: Texts.get("preview_rotation_hint")
        }
    }
}
