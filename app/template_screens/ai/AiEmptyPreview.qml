import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// In the place of the canvas while there is no reference.
Item {
    id: place

    required property AiTemplateModel model

    signal referenceAsked

    ColumnLayout {
        anchors.centerIn: parent
        width: Math.min(parent.width, 460)
        spacing: 12

        Rectangle {
            objectName: "ai-empty-preview"
            Layout.fillWidth: true
            implicitHeight: card.implicitHeight + 64
            radius: Theme.cardRadius
            color: Theme.page
            border.color: Theme.outline

            ColumnLayout {
                id: card

                anchors.centerIn: parent
                width: parent.width - 48
                spacing: 12

                Icon {
                    Layout.alignment: Qt.AlignHCenter
                    name: "auto-fix"
                    size: 44
                    color: Theme.brand
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Section
                    text: Texts.get("ai_tpl_empty")
                    horizontalAlignment: Text.AlignHCenter
                    wrapMode: Text.Wrap
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Secondary
                    text: Texts.get("ai_tpl_empty_hint")
                    horizontalAlignment: Text.AlignHCenter
                    wrapMode: Text.Wrap
                }
                AppButton {
                    objectName: "ai-empty-upload"
                    Layout.alignment: Qt.AlignHCenter
                    enabled: !place.model.locked
                    icon.name: "image"
                    text: Texts.get("ai_tpl_choose")
                    onClicked: place.referenceAsked()
                }
                AppText {
                    Layout.alignment: Qt.AlignHCenter
                    role: AppText.Small
                    text: Texts.get("ai_tpl_empty_kinds")
                }
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("ai_tpl_empty_paper")
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
        }
        BusySpinner {
            Layout.alignment: Qt.AlignHCenter
            visible: place.model.working
        }
        NoteBox {
            objectName: "aiProblem"
            visible: place.model.problem !== ""
            danger: true
            icon: "alert-circle-outline"
            text: place.model.problem
        }
    }
}
