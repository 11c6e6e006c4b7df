import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// The printers' states, and the ways to their settings.
Rectangle {
    id: panel

    required property var printers // PrinterRow

    signal settingsAsked
    signal templatesAsked

    radius: 10
    color: Theme.surface
    border.color: Theme.outline

    PageColumn {
        anchors.fill: parent
        anchors.margins: 22
        clip: true

        AppText {
            width: parent.width
            role: AppText.Section
            text: Texts.get("binding_title")
            wrapMode: Text.Wrap
        }
        AppText {
            width: parent.width
            role: AppText.Small
            text: panel.printers.length > 0 ? Texts.get("binding_hint") : Texts.get("binding_no_printer")
            wrapMode: Text.Wrap
        }
        Repeater {
            model: panel.printers
            delegate: PrinterState {
                required property var modelData

                width: parent?.width ?? 0
                printer: modelData
                brief: true
            }
        }
        AppButton {
            objectName: "adjustPrinting"
            width: parent.width
            kind: AppButton.Outlined
            text: Texts.get("binding_settings")
            onClicked: panel.settingsAsked()
        }
        AppButton {
            objectName: "chooseTemplatePrinters"
            width: parent.width
            kind: AppButton.Outlined
            text: Texts.get("binding_library")
            onClicked: panel.templatesAsked()
        }
    }
}
