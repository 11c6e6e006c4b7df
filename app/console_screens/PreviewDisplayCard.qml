import QtQuick
import Kiosk.Ui
import Kiosk.ConsoleScreens

// How guests see themselves on the screen.
SectionCard {
    id: card

    required property DisplayModel model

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
        value: options[card.model.previewScale]
        onChosen: option => card.model.previewScale = options.indexOf(option)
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
        value: options[card.model.previewRotation]
        onChosen: option => card.model.previewRotation = options.indexOf(option)
    }
    Remark {
        text: Texts.get("preview_rotation_hint")
    }
}
