import QtQuick
import Kiosk.Cloud
import Kiosk.Ui

// The booth's own album for phones: whether it runs, how guests get there, what they may see, and who was there.
PageColumn {
    id: page

    required property CloudAlbumServiceModel model

    widest: 840

    PageHeader {
        width: page.width // its buttons stand at the top right of any screen, as the first card says
        wideFrom: 600
        title: Texts.get("nav_cloud_album")
        subtitle: Texts.get("album_subtitle")
        leading: BackButton {
            onClicked: page.model.back()
        }

        AppButton {
            objectName: "albumSwitch"
            busy: page.model.busy
            kind: page.model.running ? AppButton.Outlined : AppButton.Filled
            danger: page.model.running
            icon.name: page.model.running ? "stop" : "play"
            text: page.model.running ? Texts.get("album_stop") : Texts.get("album_start")
            onClicked: page.model.switchRunning()
        }
        AppButton {
            objectName: "albumRefresh"
            kind: AppButton.Outlined
            icon.name: "refresh"
            text: Texts.get("album_refresh")
            onClicked: page.model.refresh()
        }
    }
    AlbumServiceStatusCard {
        model: page.model
    }
    PublicTunnelCard {
        model: page.model
    }
    SectionCard {
        icon: "image-multiple"
        title: Texts.get("album_contents")
        subtitle: Texts.get("album_contents_hint")

        SettingRow {
            label: Texts.get("album_originals")
            subtitle: Texts.get("album_originals_hint")

            SettingsSwitch {
                objectName: "shareOriginals"
                value: page.model.sharesOriginals
                onChangeAsked: on => page.model.switchOriginals(on)
            }
        }
    }
    VendorCloudSection {
        model: page.model.cloud
    }
    ShootingEventsList {
        model: page.model
    }
    BlessingVideoCard {
        model: page.model.blessings
    }
    AccessLogCard {
        visits: page.model.visits
    }
    Item { // below the last card
        width: 1
        height: 8
    }
    Loader {
        active: page.model.album !== null
        sourceComponent: EventAlbumSheet {
            model: page.model.album
            hasStore: page.model.cloud.hasStore
            visible: true
            onClosed: page.model.closeAlbum()
        }
    }
    Loader {
        active: page.model.blessingCode !== null
        sourceComponent: BlessingCodeDialog {
            model: page.model.blessingCode
            visible: true
            onClosed: page.model.closeBlessingCode()
        }
    }
}
