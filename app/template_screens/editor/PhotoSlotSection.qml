import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.AiStyles
import Kiosk.TemplateScreens
import Kiosk.Ui

// Which photo of the session fills the selected place.
PanelBox {
    id: section

    required property TemplateEditorModel model
    readonly property string style: AiStyles.all.includes(model.element.aiStyle) ? model.element.aiStyle : "none"

    title: Texts.get("tpl_slot_title")

    PropertyStepper {
        objectName: "step-slot"
        label: Texts.get("tpl_slot_index")
        value: (section.model.element.slotIndex ?? 0) + 1
        minimum: 1
        maximum: 32
        step: 1
        onChanged: value => section.model.setElement({
            "slotIndex": Math.round(value) - 1
        })
    }
    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("ai_styles_of_frame")
        }
        T.AbstractButton {
            id: chooser

            objectName: "frameStyleButton"
            implicitWidth: 170
            implicitHeight: 44
            topInset: 5
            bottomInset: 5
            text: Texts.get(section.style === "none" ? "ai_styles_not_used" : "ai_style_" + section.style)
            onClicked: (styles.make() as AiStylePicker).ask(section.style)

            background: Rectangle {
                radius: Theme.radius
                color: chooser.down ? Theme.brandTint : Theme.surface
                border.width: chooser.visualFocus ? 2 : 1
                border.color: chooser.visualFocus ? Theme.brandDark : Theme.outline
            }
            contentItem: Item {
                Rectangle {
                    id: sample

                    x: 6
                    anchors.verticalCenter: parent.verticalCenter
                    width: 34
                    height: 22
                    color: Theme.track

                    Icon {
                        anchors.centerIn: parent
                        visible: section.style === "none"
                        name: "auto-fix"
                        size: 14
                        color: Theme.textMuted
                    }
                    Image {
                        anchors.fill: parent
                        asynchronous: true
                        fillMode: Image.PreserveAspectCrop
                        sourceSize.width: 68
                        source: section.style === "none" ? "" : AiStyles.sample(section.style)
                    }
                }
                AppText {
                    x: 46
                    anchors.verticalCenter: parent.verticalCenter
                    width: parent.width - 46 - 22
                    role: AppText.Small
                    color: section.style === "none" ? Theme.textSecondary : Theme.text
                    text: chooser.text
                    elide: Text.ElideRight
                }
                Icon {
                    anchors.right: parent.right
                    anchors.rightMargin: 6
                    anchors.verticalCenter: parent.verticalCenter
                    name: "chevron-down"
                    size: 14
                    color: Theme.textMuted
                }
            }
        }
    }
    DialogOnDemand {
        id: styles

        sourceComponent: AiStylePicker {
            title: Texts.get("ai_styles_preview")
            hint: Texts.get("ai_styles_of_frame_hint")
            onChosen: style => section.model.setElement({
                "aiStyle": style === "none" ? null : style
            })
        }
    }
    NoteBox {
        text: Texts.get("tpl_slot_hint")
    }
}
