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
            value: cards.model.portrait ? "portrait" : "landscape"
            onChosen: option => cards.model.portrait = option === "portrait"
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
            options: [PreviewDisplay.Auto, PreviewDisplay.Fill, PreviewDisplay.Complete]
            labels: ({
                    [PreviewDisplay.Auto]: Texts.get("preview_scale_auto"),
                    [PreviewDisplay.Fill]: Texts.get("preview_scale_fill"),
                    [PreviewDisplay.Complete]: Texts.get("preview_scale_complete")
                })
            value: cards.model.previewScale
            onChosen: scale => cards.model.previewScale = scale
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
            value: cards.model.previewRotation
            onChosen: rotation => cards.model.previewRotation = rotation
        }
        Remark {
            text: Texts.get("preview_rotation_hint")
        }
    }
}
