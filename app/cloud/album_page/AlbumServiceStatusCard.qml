import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// Whether phones can come in, and where.
PlainCard {
    id: card

    required property CloudAlbumServiceModel model

    readonly property bool running: model.running
    readonly property bool isPublic: model.tunnel === "on"

    spacing: 16

    RowLayout {
        spacing: 12

        Rectangle {
            implicitWidth: 40
            implicitHeight: 40
            radius: Theme.radius
            color: card.running ? Theme.brand : Theme.track

            Icon {
                anchors.centerIn: parent
                name: card.running ? "cloud-check" : "cloud-outline-off"
                color: card.running ? Theme.brandText : Theme.textMuted
            }
        }
        ColumnLayout {
            spacing: 2

            AppText {
                objectName: "albumState"
                Layout.fillWidth: true
                role: AppText.Section
                text: card.running ? Texts.get("album_running") : Texts.get("album_stopped")
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Secondary
                text: card.running ? Texts.get("album_running_hint") : Texts.get("album_stopped_hint")
                wrapMode: Text.Wrap
            }
        }
        TagBadge {
            visible: card.running
            colour: Theme.success
            text: "● LIVE"
        }
    }
    QrCodeView {
        objectName: "albumServiceCode"
        Layout.alignment: Qt.AlignHCenter
        visible: card.running && card.model.links.length > 0
        size: 184
        code: card.model.code
    }
    AppText {
        Layout.fillWidth: true
        visible: card.running && card.model.links.length === 0
        color: Theme.textSecondary
        text: Texts.get("album_qr_no_network")
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
    }
    ColumnLayout {
        visible: card.running && card.model.links.length > 0
        spacing: 4

        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            color: card.isPublic ? Theme.success : Theme.text
            text: card.isPublic ? Texts.get("album_scan_public") : Texts.get("album_scan")
            horizontalAlignment: Text.AlignHCenter
        }
        AppText {
            Layout.fillWidth: true
            visible: !card.isPublic
            role: AppText.Small
            text: Texts.get("album_scan_hint")
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
        }
    }
    LayoutRepeater {
        model: card.running ? card.model.links : []

        delegate: AlbumAddressRow {
            required property string modelData

            address: modelData
            opens: true
            onCopyAsked: card.model.copy(address)
            onOpenAsked: card.model.open(address)
        }
    }
    Line {}
    RowLayout {
        spacing: 16

        WrappingRow {
            AppText {
                height: 44
                role: AppText.Label
                text: Texts.get("album_port")
                verticalAlignment: Text.AlignVCenter
            }
            Repeater {
                model: [8090, 8080, 8888, 9090]

                delegate: FilterChip {
                    required property int modelData

                    objectName: "port" + modelData
                    enabled: !card.model.busy
                    selected: modelData === card.model.port
                    text: modelData
                    onClicked: card.model.choosePort(modelData)
                }
            }
        }
        Row {
            Layout.alignment: Qt.AlignTop
            spacing: 8

            AppText {
                height: 44
                role: AppText.Label
                text: Texts.get("album_auto_start")
                verticalAlignment: Text.AlignVCenter
            }
            SettingsSwitch {
                objectName: "albumAutoStart"
                value: card.model.startsItself
                onChangeAsked: on => card.model.switchStartsItself(on)
            }
        }
    }
}
