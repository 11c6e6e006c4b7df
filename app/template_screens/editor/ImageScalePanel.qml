import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// The size of a picture, with its proportions or without.
ColumnLayout {
    id: panel

    required property TemplateEditorModel model
    readonly property var element: model.element

    spacing: 8

    AppText {
        role: AppText.Label
        font.pixelSize: 13
        text: Texts.get("tpl_image_scale")
    }
    PercentField {
        objectName: "imageScale"
        Layout.fillWidth: true
        label: Texts.get("tpl_scale")
        maximum: 10000
        value: (panel.element.imageScale ?? 1) * 100
        onChanged: value => panel.model.scaleImage(value)
    }
    PercentField {
        objectName: "imageWidth"
        Layout.fillWidth: true
        label: Texts.get("tpl_width_share")
        value: (panel.element.w ?? 1) * 100
        onChanged: value => panel.model.sizeImage(true, value)
    }
    PercentField {
        objectName: "imageHeight"
        Layout.fillWidth: true
        label: Texts.get("tpl_height_share")
        value: (panel.element.h ?? 1) * 100
        onChanged: value => panel.model.sizeImage(false, value)
    }
    PropertySwitch {
        objectName: "imageLock"
        label: Texts.get("tpl_lock_ratio")
        value: panel.element.lockAspectRatio ?? false
        onChanged: on => panel.model.setElement({
            "lockAspectRatio": on
        })
    }
    PropertySwitch {
        objectName: "imageStretch"
        label: Texts.get("tpl_stretch")
        value: panel.element.imageStretch ?? false
        onChanged: on => panel.model.stretchImage(on)
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        font.pixelSize: 11
        text: Texts.get("tpl_scale_hint")
        wrapMode: Text.Wrap
    }
}
