import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// Asks the maker's support, and shows its answers.
PageColumn {
    id: page

    required property FeedbackModel model

    readonly property bool locked: model.busy || model.unanswered

    widest: 840

    PageHeader {
        title: Texts.get("support_title")
        subtitle: Texts.get("support_subtitle")
        leading: BackButton {
            onClicked: page.model.back()
        }
    }
    SectionCard {
        visible: !page.model.signedIn
        icon: "account-circle"
        title: Texts.get("support_signed_out")

        AppText {
            Layout.fillWidth: true
            text: Texts.get("support_signed_out_hint")
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            visible: text !== ""
            text: page.model.message
            color: Theme.brandDark
            wrapMode: Text.Wrap
        }
        AppButton {
            objectName: "supportSignIn"
            text: Texts.get("support_sign_in")
            onClicked: page.model.signIn()
        }
    }
    FeedbackForm {
        visible: page.model.signedIn
        model: page.model
        locked: page.locked
    }
    FeedbackList {
        visible: page.model.signedIn
        model: page.model
    }
}
