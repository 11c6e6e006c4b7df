import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// Which version the booth has, and whether there is a newer one.
SectionCard {
    id: card

    required property UpdateModel model

    icon: "package-down"
    title: Texts.get("update_title")
    subtitle: card.model.product

    AppText {
        objectName: "updateStatus"
        Layout.fillWidth: true
        text: card.model.status
        wrapMode: Text.Wrap
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: Texts.get("update_hint")
        wrapMode: Text.Wrap
    }
    WrappingRow {
        AppButton {
            objectName: "updateOpen"
            visible: card.model.known
            text: card.model.loading ? Texts.get("update_show_progress") : Texts.get("update_open")
            onClicked: {
                if (card.model.prepareDialog())
                    window.open();
            }
        }
        AppButton {
            objectName: "updateCheck"
            kind: AppButton.Outlined
            busy: card.model.checking
            icon.name: "refresh"
            text: card.model.checking ? Texts.get("update_checking_button") : Texts.get("update_check")
            onClicked: card.model.check()
        }
    }
    UpdateDialog {
        id: window

        model: card.model.dialog
    }
}
