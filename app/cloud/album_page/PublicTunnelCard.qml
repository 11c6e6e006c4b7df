import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// The way in for phones that are not on the venue's Wi-Fi.
PlainCard {
    id: card

    required property CloudAlbumServiceModel model

    SettingRow {
        label: Texts.get("album_public")
        subtitle: Texts.get("album_public_hint")

        SettingsSwitch {
            objectName: "albumPublic"
            enabled: !card.model.busy
            value: card.model.isPublic
            onChangeAsked: on => card.model.switchPublic(on)
        }
    }
    RowLayout {
        visible: card.model.isPublic && card.model.tunnel !== "off"
        spacing: 8

        BusySpinner {
            visible: card.model.tunnel === "opening"
            size: 16
        }
        Icon {
            visible: card.model.tunnel !== "opening"
            name: card.model.tunnel === "on" ? "check-circle" : "alert-circle"
            size: 18
            color: state.color
        }
        AppText {
            id: state

            objectName: "tunnelState"
            Layout.fillWidth: true
            role: AppText.Secondary
            color: card.model.tunnel === "on" ? Theme.success : card.model.tunnel === "error" ? Theme.danger : Theme.textSecondary
            text: card.model.tunnel === "on" ? Texts.get("album_tunnel_on") : card.model.tunnelMessage
            wrapMode: Text.Wrap
        }
        AppButton {
            objectName: "retryTunnel"
            visible: card.model.tunnel === "error"
            enabled: !card.model.busy
            kind: AppButton.Plain
            icon.name: "refresh"
            text: Texts.get("action_retry")
            onClicked: card.model.switchPublic(true)
        }
    }
    AlbumAddressRow {
        visible: card.model.isPublic && card.model.publicUrl !== ""
        address: card.model.publicUrl
        opens: true
        onCopyAsked: card.model.copy(address)
        onOpenAsked: card.model.open(address)
    }
    AppText {
        Layout.fillWidth: true
        visible: !card.model.isPublic
        role: AppText.Small
        text: Texts.get("album_venue_only")
        wrapMode: Text.Wrap
    }
    AppText {
        objectName: "tunnelMissing"
        Layout.fillWidth: true
        visible: !card.model.isPublic && !card.model.hasTunnelProgram
        role: AppText.Small
        color: Theme.warning
        text: Texts.get("album_tunnel_missing")
        wrapMode: Text.Wrap
    }
}
