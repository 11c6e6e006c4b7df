import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// The code that leads guests to their photos. Operators may also copy its address, and save or print it for the tables.
Dialog {
    id: dialog

    required property AlbumQrModel model

    readonly property var option: model.options[model.selected] ?? null

    visible: model.shown
    zoom: model.forGuests && parent ? Math.max(1, Theme.guestZoom(parent) / Theme.pageScale) : 1
    onClosed: model.close()

    contentItem: ColumnLayout {
        spacing: 12

        CodeHeading {
            icon: "qrcode"
            title: dialog.model.title
            subtitle: dialog.model.subtitle
            buttonSize: dialog.model.forGuests ? 56 : 44
            onCloseAsked: dialog.model.close()
        }
        AppText {
            Layout.fillWidth: true
            visible: text !== ""
            role: dialog.model.forGuests ? AppText.Strong : AppText.Small // without it their code leads nowhere
            color: Theme.textSecondary
            horizontalAlignment: dialog.model.forGuests ? Text.AlignHCenter : Text.AlignLeft
            text: dialog.model.hint
            wrapMode: Text.Wrap
        }
        WrappingRow {
            visible: dialog.model.options.length > 1
            spacing: 8

            Repeater {
                model: dialog.model.options

                delegate: FilterChip {
                    required property var modelData
                    required property int index

                    objectName: "albumWay" + index
                    implicitHeight: dialog.model.forGuests ? 56 : 44
                    accent: modelData.address.startsWith("https:") ? Theme.success : Theme.brand
                    selected: index === dialog.model.selected
                    text: Texts.get("album_way_" + modelData.way, {
                        host: modelData.host
                    })
                    onClicked: dialog.model.selected = index
                }
            }
        }
        QrCodeView {
            objectName: "albumCode"
            Layout.alignment: Qt.AlignHCenter
            visible: dialog.option !== null
            code: dialog.model.code
        }
        AlbumAddressRow {
            visible: dialog.option !== null
            address: dialog.option?.address ?? ""
            plain: dialog.model.forGuests
            onCopyAsked: dialog.model.copyAddress()
        }
        ColumnLayout {
            Layout.preferredHeight: 200
            visible: dialog.option === null
            spacing: 12

            AppText {
                objectName: "albumNoAddress"
                Layout.fillWidth: true
                color: Theme.textSecondary
                text: dialog.model.ofEvent ? Texts.get("album_qr_waiting") : Texts.get("album_qr_no_network")
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
            }
            AppButton {
                objectName: "albumSearchNetwork"
                Layout.alignment: Qt.AlignHCenter
                visible: !dialog.model.ofEvent
                kind: AppButton.Outlined
                icon.name: "refresh"
                text: Texts.get("album_qr_search")
                onClicked: dialog.model.searchNetwork()
            }
        }
        AppButton {
            objectName: "albumCodeSave"
            Layout.fillWidth: true
            visible: dialog.model.lasting && !dialog.model.forGuests
            kind: dialog.model.ofEvent ? AppButton.Outlined : AppButton.Filled
            icon.name: "download"
            text: Texts.get("album_qr_save")
            onClicked: dialog.model.saveCode()
        }
        AppButton {
            objectName: "albumCodePrint"
            Layout.fillWidth: true
            visible: dialog.model.lasting && dialog.model.ofEvent && !dialog.model.forGuests
            icon.name: "printer"
            text: Texts.get("album_qr_print")
            onClicked: dialog.model.openCard()
        }
        RowLayout {
            visible: dialog.model.preparing
            spacing: 8

            BusySpinner {
                size: 16
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Secondary
                text: Texts.get("album_qr_preparing")
                wrapMode: Text.Wrap
            }
        }
    }
    Loader {
        active: dialog.model.card !== null
        sourceComponent: EventCodePrintDialog {
            model: dialog.model.card
            visible: true
            onClosed: dialog.model.closeCard()
        }
    }
}
