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
        options: [PreviewDisplay.Auto, PreviewDisplay.Fill, PreviewDisplay.Complete]
        labels: ({
                [PreviewDisplay.Auto]: Texts.get("preview_scale_auto"),
                [PreviewDisplay.Fill]: Texts.get("preview_scale_fill"),
                [PreviewDisplay.Complete]: Texts.get("preview_scale_complete")
            })
        value: card.model.previewScale
        onChosen: scale => card.model.previewScale = scale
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
        options: [PreviewDisplay.Source, PreviewDisplay.Clockwise, PreviewDisplay.UpsideDown, PreviewDisplay.CounterClockwise]
        labels: ({
                [PreviewDisplay.Source]: Texts.get("preview_rotation_source"),
                [PreviewDisplay.Clockwise]: Texts.get("preview_rotation_right"),
                [PreviewDisplay.UpsideDown]: Texts.get("preview_rotation_down"),
                [PreviewDisplay.CounterClockwise]: Texts.get("preview_rotation_left")
            })
        value: card.model.previewRotation
        onChosen: rotation => card.model.previewRotation = rotation
    }
    Remark {
        text: Texts.get("preview_rotation_hint")
    }
}
