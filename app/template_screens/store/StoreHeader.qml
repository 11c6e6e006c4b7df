import QtQuick
import Kiosk.TemplateScreens
import Kiosk.Ui

PageHeader {
    id: header

    required property TemplateStoreModel model

    title: Texts.get("store_title")
    subtitle: "TEMPLATE STORE"
    leading: BackButton {
        onClicked: header.model.back()
    }

    Row { // in this order on every screen
        spacing: 10

        AppButton {
            objectName: "refreshStore"
            kind: AppButton.Outlined
            enabled: !header.model.loading
            icon.name: "refresh"
            text: Texts.get("store_refresh")
            onClicked: header.model.refresh()
        }
        AppButton {
            objectName: "syncNames"
            kind: AppButton.Outlined
            enabled: !header.model.loading
            busy: header.model.syncing
            icon.name: "tag-multiple"
            text: Texts.get("store_names")
            onClicked: header.model.syncNames()
        }
        AppButton {
            objectName: "openLibrary"
            kind: AppButton.Outlined
            icon.name: "view-quilt"
            text: Texts.get("store_library")
            onClicked: header.model.openLibrary()
        }
        AppButton {
            objectName: "ownOnly"
            kind: header.model.ownOnly ? AppButton.Filled : AppButton.Plain
            icon.name: header.model.ownOnly ? "cloud-check" : "cloud-outline"
            text: Texts.get("store_own")
            onClicked: header.model.ownOnly = !header.model.ownOnly
        }
    }
}
