import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.EventScreens

// What guests see before they start: the words and the picture at the left, how it will look at the right.
Item {
    id: tab

    required property EventEditorModel model

    readonly property bool wide: width >= 760
    readonly property real share: 5 / 11

    component OptionSwitch: RowLayout {
        id: option

        property string icon
        property string label
        property string labelEn
        property bool value

        signal changeAsked(bool value)

        Layout.fillWidth: true
        spacing: 12

        Rectangle {
            implicitWidth: 32
            implicitHeight: 32
            radius: Theme.radius
            color: Theme.surface

            Icon {
                anchors.centerIn: parent
                name: option.icon
                size: 18
                color: Theme.brand
            }
        }
        ColumnLayout {
            Layout.fillWidth: true
            spacing: 0

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: option.label
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: option.labelEn
                wrapMode: Text.Wrap
            }
        }
        SettingsSwitch {
            objectName: option.objectName + "Switch"
            value: option.value
            onChangeAsked: value => option.changeAsked(value)
        }
    }

    PageColumn {
        x: 24
        y: tab.wide ? 16 : preview.height
        width: (tab.wide ? tab.share * parent.width : parent.width) - 28
        widest: width - 20
        height: parent.height - y
        clip: true

        ColumnLayout {
            width: parent.width
            spacing: 16

            ColumnLayout {
                spacing: 4

                AppText {
                    role: AppText.Heading
                    text: Texts.get("event_welcome")
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Small
                    text: Texts.get("event_welcome_hint")
                    wrapMode: Text.Wrap
                }
            }
            WelcomeBackgroundPicker {
                model: tab.model
            }
            RowLayout {
                spacing: 12

                InputField {
                    objectName: "welcomeTitle"
                    Layout.fillWidth: true
                    implicitWidth: 100
                    label: Texts.get("event_welcome_title")
                    placeholder: Texts.get("event_welcome_title_example")
                    onEdited: text => tab.model.draft.titleZh = text
                    Component.onCompleted: text = tab.model.draft.titleZh
                }
                InputField {
                    objectName: "welcomeTitleEn"
                    Layout.fillWidth: true
                    implicitWidth: 100
                    label: Texts.get("event_welcome_title_en")
                    placeholder: Texts.get("event_welcome_title_en_example")
                    onEdited: text => tab.model.draft.titleEn = text
                    Component.onCompleted: text = tab.model.draft.titleEn
                }
            }
            InputField {
                objectName: "welcomeSlogan"
                Layout.fillWidth: true
                label: Texts.get("event_welcome_slogan")
                placeholder: Texts.get("event_welcome_slogan_example")
                onEdited: text => tab.model.draft.sloganZh = text
                Component.onCompleted: text = tab.model.draft.sloganZh
            }
            RowLayout {
                spacing: 12

                InputField {
                    objectName: "welcomeButton"
                    Layout.fillWidth: true
                    implicitWidth: 100
                    label: Texts.get("event_welcome_button")
                    placeholder: Texts.get("event_welcome_button_example")
                    onEdited: text => tab.model.draft.buttonLabel = text
                    Component.onCompleted: text = tab.model.draft.buttonLabel
                }
                InputField {
                    objectName: "welcomeButtonEn"
                    Layout.fillWidth: true
                    implicitWidth: 100
                    label: Texts.get("event_welcome_button_en")
                    placeholder: Texts.get("event_welcome_button_en_example")
                    onEdited: text => tab.model.draft.buttonLabelEn = text
                    Component.onCompleted: text = tab.model.draft.buttonLabelEn
                }
            }
            Rectangle {
                Layout.fillWidth: true
                Layout.bottomMargin: 16
                implicitHeight: options.implicitHeight + 28
                radius: 14
                color: Theme.brandTint
                border.color: "#33C85432"

                ColumnLayout {
                    id: options

                    anchors.fill: parent
                    anchors.margins: 14
                    spacing: 4

                    OptionSwitch {
                        objectName: "remoteControl"
                        icon: "qrcode-scan"
                        label: Texts.get("event_phone_steers")
                        labelEn: Texts.get("event_phone_steers_hint")
                        value: tab.model.draft.remoteControl
                        onChangeAsked: value => tab.model.draft.remoteControl = value
                    }
                    OptionSwitch {
                        objectName: "remotePrint"
                        icon: "printer"
                        label: Texts.get("event_phone_prints")
                        labelEn: Texts.get("event_phone_prints_hint")
                        value: tab.model.draft.remotePrint
                        onChangeAsked: value => tab.model.draft.remotePrint = value
                    }
                    Line {
                        Layout.fillWidth: true
                        Layout.topMargin: 8
                        Layout.bottomMargin: 8
                    }
                    AppText {
                        role: AppText.Label
                        text: Texts.get("event_welcome_chips")
                    }
                    OptionSwitch {
                        objectName: "quickStart"
                        icon: "flash"
                        label: "3 秒快速启动"
                        labelEn: "INSTANT START"
                        value: tab.model.draft.quickStart
                        onChangeAsked: value => tab.model.draft.quickStart = value
                    }
                    OptionSwitch {
                        objectName: "autoPrint"
                        icon: "printer"
                        label: "自动打印"
                        labelEn: "AUTO PRINT"
                        value: tab.model.draft.autoPrint
                        onChangeAsked: value => tab.model.draft.autoPrint = value
                    }
                    OptionSwitch {
                        objectName: "offline"
                        icon: "wifi-off"
                        label: "离线可用"
                        labelEn: "OFFLINE READY"
                        value: tab.model.draft.offline
                        onChangeAsked: value => tab.model.draft.offline = value
                    }
                }
            }
        }
    }
    WelcomePreview {
        id: preview

        anchors.right: parent.right
        width: tab.wide ? parent.width - tab.share * parent.width : parent.width
        height: tab.wide ? parent.height : 320
        words: tab.model.shown
        picture: tab.model.pictureUrl
        templates: tab.model.sampleTemplates
    }
}
