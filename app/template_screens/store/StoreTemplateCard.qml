import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// A template in the cloud. A tap shows it large.
TapCard {
    id: item

    required property TemplateStoreModel store
    required property storeCard card

    objectName: "store-" + card.id
    text: card.name
    patient: true
    onTapped: store.look(card.id)

    background: Rectangle {
        radius: Theme.cardRadius
        color: item.down ? Theme.brandTint : Theme.surface
        border.width: item.card.isOutdated || item.visualFocus ? 2 : 1
        border.color: item.card.isOutdated || item.visualFocus ? Theme.brand : Theme.outline
    }
    contentItem: Item {
        BundlePicture {
            x: 6
            y: 6
            width: parent.width - 12
            height: 0.6 * parent.height - 6
            store: item.store
            templateId: item.card.id
            failedText: Texts.get("store_preview_failed")
        }
        ColumnLayout {
            x: 10
            y: 0.6 * parent.height + 8
            width: parent.width - 20
            height: 0.4 * parent.height - 16
            spacing: 4

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: item.card.name
                elide: Text.ElideRight
                maximumLineCount: 2
                wrapMode: Text.Wrap
            }
            RowLayout {
                spacing: 6

                TagBadge {
                    small: true
                    text: item.card.layout
                }
                TagBadge {
                    Layout.fillWidth: true
                    Layout.maximumWidth: implicitWidth
                    visible: text !== ""
                    small: true
                    text: item.card.series
                }
                TagBadge {
                    small: true
                    colour: item.card.isOutdated ? Theme.danger : Theme.success
                    text: "v" + item.card.version
                }
                AppText {
                    Layout.fillWidth: true
                    Layout.minimumWidth: implicitWidth
                    role: AppText.Small
                    font.pixelSize: 10
                    text: Texts.get("store_photos", {
                        count: item.card.photos,
                        size: item.card.size
                    })
                    horizontalAlignment: Text.AlignRight
                }
            }
            RowLayout {
                spacing: 4

                AppText {
                    Layout.fillWidth: true
                    role: AppText.Small
                    font.pixelSize: 10
                    text: Texts.get(item.card.assets > 0 ? "store_updated_assets" : "store_updated", {
                        date: item.card.date,
                        count: item.card.assets
                    })
                    elide: Text.ElideRight
                }
                Icon {
                    visible: installed.visible
                    name: "check-circle"
                    size: 12
                    color: Theme.success
                }
                AppText {
                    id: installed

                    visible: item.card.isInstalled && !item.card.isOutdated
                    role: AppText.Small
                    font.pixelSize: 10
                    font.bold: true
                    color: Theme.success
                    text: Texts.get("store_is_installed", {
                        version: item.card.installed
                    })
                }
            }
            Item {
                Layout.fillHeight: true
            }
            AppButton {
                objectName: "install-" + item.card.id
                Layout.fillWidth: true
                Layout.preferredHeight: 44 // a finger needs more than it sees
                Layout.topMargin: -7
                Layout.bottomMargin: -7
                topInset: 7
                bottomInset: 7
                kind: item.card.isOutdated ? AppButton.Filled : AppButton.Outlined
                ink: item.card.isOutdated ? Theme.brandText : Theme.brand
                edge: Theme.brand
                font.pixelSize: 12
                busy: item.card.installing
                icon.name: item.card.isInstalled ? "refresh" : "download"
                text: item.card.installing ? Texts.get("store_installing") : !item.card.isInstalled ? Texts.get("store_install") : item.card.isOutdated ? Texts.get("store_update", {
                    version: item.card.version
                }) : Texts.get("store_reinstall")
                onClicked: item.store.install(item.card.id)
            }
        }
    }
}
