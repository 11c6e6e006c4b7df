import QtQuick
import QtQuick.Layouts
import Kiosk.EventScreens
import Kiosk.Ui

// How a photographer's photos reach the booth and what is made of them, at the left; their templates at the right.
Item {
    id: tab

    required property EventEditorModel model

    readonly property real share: 5 / 11

    PageColumn {
        x: 24
        y: 16
        width: tab.share * parent.width - 28
        widest: width - 20
        height: parent.height - y
        clip: true

        Column {
            width: parent.width
            spacing: 4

            AppText {
                role: AppText.Heading
                text: Texts.get("event_tab_photographer")
            }
            AppText {
                width: parent.width
                role: AppText.Secondary
                text: Texts.get("photographer_hint")
                wrapMode: Text.Wrap
            }
        }
        UploadAddressCard {
            model: tab.model.photographer
        }
        PhotographerCard {
            icon: "folder-outline"
            title: Texts.get("photographer_inbox")

            Rectangle {
                Layout.fillWidth: true
                implicitHeight: path.implicitHeight + 16
                radius: Theme.radius
                color: Theme.page

                AppText {
                    id: path

                    objectName: "inboxPath"
                    anchors.verticalCenter: parent.verticalCenter
                    x: 10
                    width: parent.width - 20
                    role: AppText.Small
                    text: tab.model.photographer.inbox || Texts.get("photographer_inbox_unknown")
                    wrapMode: Text.WrapAnywhere
                }
            }
            Remark {
                text: Texts.get("photographer_inbox_hint")
            }
            AppButton {
                objectName: "copyInbox"
                Layout.leftMargin: -12
                kind: AppButton.Plain
                font.pixelSize: 12
                enabled: tab.model.photographer.inbox !== ""
                icon.name: "content-copy"
                text: Texts.get("photographer_inbox_copy")
                onClicked: tab.model.photographer.copyInbox()
            }
        }
        RetouchCard {
            model: tab.model
        }
        PhotographerCard {
            icon: "information-outline"
            title: Texts.get("photographer_rules")

            Repeater {
                model: ["orientation", "single", "cloud", "copies"]

                delegate: RowLayout {
                    id: rule

                    required property string modelData

                    spacing: 8

                    Rectangle {
                        Layout.alignment: Qt.AlignTop
                        Layout.topMargin: 6
                        implicitWidth: 4
                        implicitHeight: 4
                        radius: 2
                        color: Theme.textSecondary
                    }
                    Remark {
                        text: Texts.get("photographer_rule_" + rule.modelData)
                    }
                }
            }
        }
        Item {
            width: 1
            height: 1 // the gap before it ends the column
        }
    }
    SingleShotTemplatePicker {
        x: tab.share * parent.width
        width: parent.width - x
        height: parent.height
        model: tab.model
    }
}
