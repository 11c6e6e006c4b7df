import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// One question to the support with all that was answered.
ScrollingDialog {
    id: dialog

    property var feedback: ({})

    title: feedback.title ?? ""

    AppText {
        Layout.fillWidth: true
        role: AppText.Secondary
        text: Texts.get("support_facts", {
            id: dialog.feedback.id,
            status: dialog.feedback.status,
            time: dialog.feedback.time
        })
        wrapMode: Text.Wrap
    }
    ReadableText {
        text: dialog.feedback.message ?? ""
    }
    Line {}
    AppText {
        role: AppText.Strong
        text: Texts.get("support_reply")
    }
    ReadableText {
        objectName: "supportReply"
        text: dialog.feedback.reply || Texts.get("support_no_reply")
    }
    LayoutRepeater {
        model: dialog.feedback.history ?? []
        delegate: AppText {
            required property var modelData

            Layout.fillWidth: true
            role: AppText.Small
            text: modelData.time + " · " + modelData.status + "\n" + modelData.text
            wrapMode: Text.Wrap
        }
    }
}
