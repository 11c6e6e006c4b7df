import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// On the album's page: the same photos in the store's cloud.
SectionCard {
    id: card

    required property VendorCloudModel model

    icon: "cloud-sync"
    title: Texts.get("workspace_title")
    subtitle: Texts.get("vendor_cloud_hint")
    trailing: SettingsSwitch {
        objectName: "vendorCloudOn"
        value: card.model.on
        onChangeAsked: on => card.model.switchOn(on)
    }

    AppText {
        Layout.fillWidth: true
        visible: !card.model.on
        role: AppText.Secondary
        text: Texts.get("vendor_cloud_off")
        wrapMode: Text.Wrap
    }
    AppText {
        visible: card.model.on
        role: AppText.Label
        text: Texts.get("vendor_cloud_kinds")
    }
    UploadKinds {
        visible: card.model.on
        model: card.model
    }
    AppText {
        objectName: "vendorQueue"
        Layout.fillWidth: true
        visible: card.model.on
        role: AppText.Secondary
        text: Texts.get("vendor_cloud_queue", {
            pending: card.model.pending,
            uploaded: card.model.uploaded,
            failed: card.model.failed
        })
    }
    NoteBox {
        visible: card.model.on && card.model.queueProblem !== ""
        danger: true
        icon: "alert-circle-outline"
        text: card.model.queueProblem
    }
    WrappingRow {
        visible: card.model.on
        layoutDirection: Qt.RightToLeft

        AppButton {
            objectName: "openWorkspace"
            kind: AppButton.Outlined
            icon.name: "image-multiple"
            text: Texts.get("vendor_cloud_open")
            onClicked: card.model.openBrowser()
        }
        AppButton {
            objectName: "moreCloudSettings"
            implicitHeight: 42
            kind: AppButton.Plain
            text: Texts.get("vendor_cloud_settings")
            onClicked: card.model.openSettings()
        }
    }
    Loader {
        active: card.model.browser !== null
        visible: false // has no place in the card
        sourceComponent: WorkspaceAlbumBrowser {
            model: card.model.browser
            visible: true
            onClosed: card.model.closeBrowser()
        }
    }
}
