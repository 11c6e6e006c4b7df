import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.EventScreens
import Kiosk.Ui

// Where photographers' phones in the venue's network send their photos.
PhotographerCard {
    id: card

    required property PhotographerTabModel model

    icon: "wifi"
    title: Texts.get("photographer_uploads")

    ColumnLayout {
        visible: card.model.uploadAddress === ""
        spacing: 10

        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("photographer_uploads_off")
            wrapMode: Text.Wrap
        }
        AppButton {
            objectName: "startUploads"
            Layout.fillWidth: true
            Layout.preferredHeight: 40
            font.pixelSize: 13
            font.weight: Font.DemiBold
            busy: card.model.isStarting
            icon.name: "play"
            text: Texts.get("photographer_uploads_start")
            onClicked: card.model.startUploads()
        }
    }
    WrappingRow {
        visible: card.model.uploadAddress !== "" && card.model.hosts.length > 1
        spacing: 8

        Repeater {
            model: card.model.hosts

            delegate: FilterChip {
                required property string modelData
                required property int index

                objectName: "uploadHost" + index
                selected: modelData === card.model.host
                text: modelData
                onClicked: card.model.host = modelData
            }
        }
    }
    RowLayout {
        visible: card.model.uploadAddress !== ""
        spacing: 14

        QrCodeView {
            Layout.alignment: Qt.AlignTop
            size: 96
            code: card.model.uploadCode
        }
        ColumnLayout {
            spacing: 4

            AppText {
                objectName: "uploadAddress"
                Layout.fillWidth: true
                role: AppText.Secondary
                font.weight: Font.DemiBold
                color: Theme.text
                text: card.model.uploadAddress
                wrapMode: Text.WrapAnywhere
            }
            RowLayout {
                spacing: 8

                Remark {
                    Layout.fillWidth: false
                    text: Texts.get("photographer_pairing")
                }
                AppText {
                    objectName: "pairingCode"
                    role: AppText.Secondary
                    font.weight: Font.DemiBold
                    color: Theme.brand
                    text: card.model.pairingCode
                }
            }
            Remark {
                text: Texts.get("photographer_uploads_hint")
            }
            WrappingRow {
                Layout.leftMargin: -12 // the buttons' own
                spacing: 0

                AppButton {
                    objectName: "copyUploadLink"
                    kind: AppButton.Plain
                    font.pixelSize: 12
                    icon.name: "content-copy"
                    text: Texts.get("photographer_copy")
                    onClicked: card.model.copyUploadLink()
                }
                AppButton {
                    objectName: "searchNetwork"
                    kind: AppButton.Plain
                    font.pixelSize: 12
                    icon.name: "refresh"
                    text: Texts.get("photographer_search")
                    onClicked: card.model.searchNetwork()
                }
            }
        }
    }
}
