import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// What the operator writes to the support, with the log if he wants that.
SectionCard {
    id: card

    required property FeedbackModel model
    required property bool locked

    icon: "headset"
    title: Texts.get("support_new") + (model.storeName === "" ? "" : " · " + model.storeName)

    Connections {
        target: card.model

        function onEmptied() {
            title.text = "";
            description.text = "";
        }
    }
    ColumnLayout {
        spacing: 6

        AppText {
            role: AppText.Secondary
            text: Texts.get("support_category")
        }
        DropDown {
            objectName: "supportCategory"
            implicitWidth: 260
            enabled: !card.locked
            model: Array.from(card.model.categories).map(category => Texts.get("support_category_" + category))
            currentIndex: Array.from(card.model.categories).indexOf(card.model.category)
            onActivated: index => card.model.category = card.model.categories[index]
        }
    }
    InputField {
        id: title

        objectName: "supportTitle"
        Layout.fillWidth: true
        enabled: !card.locked
        maximumLength: 200
        label: Texts.get("support_subject")
        placeholder: Texts.get("support_subject_hint")
    }
    MessageField {
        id: description

        objectName: "supportDescription"
        Layout.fillWidth: true
        enabled: !card.locked
        label: Texts.get("support_description")
        placeholder: Texts.get("support_description_hint")
    }
    SettingRow {
        label: Texts.get("support_logs")
        subtitle: Texts.get("support_logs_hint")

        SettingsSwitch {
            objectName: "supportLogs"
            enabled: !card.locked
            value: card.model.logsAttached
            onChangeAsked: value => card.model.attachLogs(value)
        }
    }
    AppText {
        objectName: "supportMessage"
        Layout.fillWidth: true
        visible: text !== ""
        text: card.model.message
        color: Theme.brandDark
        wrapMode: Text.Wrap
    }
    WrappingRow {
        spacing: 8

        AppButton {
            objectName: "supportSend"
            icon.name: card.model.unanswered ? "refresh" : "send"
            busy: card.model.busy
            text: card.model.busy ? Texts.get("support_sending") : card.model.unanswered ? Texts.get("support_again") : Texts.get("support_send")
            onClicked: card.model.submit(title.text, description.text)
        }
        AppButton {
            objectName: "supportPreview"
            visible: card.model.logsAttached
            kind: AppButton.Outlined
            icon.name: "eye"
            text: Texts.get("support_preview", {
                size: Math.floor(card.model.logsSize / 1024)
            })
            onClicked: preview.open()
        }
        AppButton {
            objectName: "supportAnew"
            implicitHeight: 42 // as its neighbours
            visible: card.model.unanswered && !card.model.busy
            kind: AppButton.Plain
            text: Texts.get("support_start_anew")
            onClicked: card.model.startAnew()
        }
    }
    ScrollingDialog {
        id: preview

        title: Texts.get("support_preview_title")
        widest: 808

        ReadableText {
            text: preview.visible ? card.model.logs || Texts.get("support_preview_empty") : "" // a long one costs time
            wrapMode: TextEdit.WrapAnywhere
            font.family: "monospace"
            font.pixelSize: 12
        }
    }
}
