import QtQuick
import QtQuick.Layouts
import Kiosk.GuestScreens
import Kiosk.Ui

// The carousel's pictures: how it plays, and each of them to take away.
SectionCard {
    id: card

    required property ScreensaverModel model

    readonly property int count: model.pictures.length

    signal addAsked
    signal removeAsked(var picture)

    icon: "image-multiple"
    title: Texts.get("screensaver_pictures")
    subtitle: Texts.get("screensaver_pictures_hint", {
        count: count
    })

    Rectangle {
        Layout.fillWidth: true
        Layout.preferredHeight: width * 9 / 16
        radius: Theme.radius
        color: Theme.track

        Loader {
            anchors.fill: parent
            active: card.count > 0
            sourceComponent: CarouselView {
                carousel: card.model.carousel
                fills: false
            }
        }
        EmptyStatePanel {
            objectName: "noPictures"
            anchors.centerIn: parent
            visible: card.count === 0
            icon: "image-album"
            title: Texts.get("screensaver_none")
            actionLabel: Texts.get("screensaver_first")
            onActionAsked: card.addAsked()
        }
    }
    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: card.count === 0 ? Texts.get("screensaver_no_pictures") : Texts.get("screensaver_place", {
                place: card.model.current + 1,
                count: card.count
            })
        }
        IconButton {
            objectName: "previousPicture"
            enabled: card.count > 1
            icon.name: "chevron-left"
            text: Texts.get("screensaver_previous")
            onClicked: card.model.step(-1)
        }
        IconButton {
            objectName: "nextPicture"
            enabled: card.count > 1
            icon.name: "chevron-right"
            text: Texts.get("screensaver_next")
            onClicked: card.model.step(1)
        }
    }
    LayoutRepeater {
        model: card.model.pictures

        delegate: RowLayout {
            id: row

            required property var modelData
            required property int index

            spacing: 12

            Image {
                id: thumbnail

                Layout.preferredWidth: 72
                Layout.preferredHeight: 44
                source: row.modelData.thumbnail
                sourceSize.width: 180
                fillMode: Image.PreserveAspectCrop
                asynchronous: true

                Icon {
                    anchors.centerIn: parent
                    visible: thumbnail.status === Image.Error
                    name: "image-broken"
                    size: 32
                    color: Theme.textMuted
                }
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                color: Theme.text
                text: row.index + 1 + ". " + row.modelData.name
                wrapMode: Text.WrapAnywhere
                maximumLineCount: 2
                elide: Text.ElideRight
            }
            IconButton {
                objectName: "removePicture-" + row.index
                icon.name: "delete"
                text: Texts.get("screensaver_remove_picture")
                onClicked: card.removeAsked(row.modelData)
            }
        }
    }
}
