import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// The colour of the paper, while no element is selected.
Column {
    id: section

    required property TemplateEditorModel model
    readonly property string own: model.design.primaryColor ?? ""
    readonly property string shown: /^#[0-9A-Fa-f]{6}$/.test(own) ? own : "#FFFDF3"

    spacing: 16

    PanelBox {
        title: Texts.get("tpl_background")

        AppText {
            role: AppText.Small
            text: Texts.get("tpl_background_hint")
        }
        RowLayout {
            T.AbstractButton {
                objectName: "pickBackground"
                Layout.fillWidth: true
                implicitHeight: 44
                text: section.own || "#FFFDF3"
                onClicked: picker.ask(section.shown)

                contentItem: RowLayout {
                    spacing: 8

                    Rectangle {
                        implicitWidth: 24
                        implicitHeight: 24
                        radius: 6
                        color: section.shown
                        border.color: Theme.outline
                    }
                    AppText {
                        role: AppText.Small
                        font.weight: Font.DemiBold
                        text: section.own || "#FFFDF3"
                    }
                    Icon {
                        Layout.fillWidth: true
                        horizontalAlignment: Text.AlignLeft
                        name: "pencil"
                        size: 14
                        color: Theme.textMuted
                    }
                }
            }
            AppButton {
                objectName: "restoreBackground"
                visible: section.own !== ""
                kind: AppButton.Plain
                text: Texts.get("common_restore_default")
                onClicked: section.model.restoreBackground()
            }
        }
    }
    PanelBox {
        light: true

        Icon {
            Layout.alignment: Qt.AlignHCenter
            Layout.topMargin: 20
            name: "cursor-pointer"
            size: 28
            color: Theme.textMuted
        }
        AppText {
            Layout.alignment: Qt.AlignHCenter
            Layout.bottomMargin: 20
            role: AppText.Label
            font.pixelSize: 12
            text: Texts.get("tpl_tap_element")
            horizontalAlignment: Text.AlignHCenter
            color: Theme.textSecondary
        }
    }
    ColorPickerDialog {
        id: picker

        onChosen: colour => section.model.setDesign({
            "primaryColor": "#" + colour.slice(3)
        })
    }
}
