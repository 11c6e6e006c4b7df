import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// Where the selected code leads.
PanelBox {
    id: section

    required property TemplateEditorModel model
    readonly property string target: model.element.qrContent ?? "photo"

    light: true
    title: Texts.get("tpl_qr_title")

    DropDown {
        objectName: "qrContent"
        Layout.fillWidth: true
        model: [Texts.get("tpl_qr_event"), Texts.get("tpl_qr_photo")]
        currentIndex: section.target === "event" ? 0 : 1
        onActivated: index => section.model.setElement({
            "qrContent": index === 0 ? "event" : "photo"
        })
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: Texts.get("tpl_qr_hint_" + section.target)
        wrapMode: Text.Wrap
    }
}
