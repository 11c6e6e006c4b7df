import QtQuick
import QtQuick.Layouts
import Kiosk.PrintScreens
import Kiosk.Ui
import Kiosk.Gallery

// The same prints, at a booth that stands open for guests: whoever runs it shows and prints them without the console.
Rectangle {
    id: page

    required property GalleryPageModel model

    readonly property GalleryList list: model.list

    color: "#F8F3EC"

    // Guests look for the print that they have just missed.
    Component.onCompleted: list.order = GalleryList.Newest

    ColumnLayout {
        anchors.fill: parent
        anchors.margins: 28
        spacing: 14

        WrappingRow {
            spacing: 18

            AppButton {
                objectName: "kioskGalleryBack"
                kind: AppButton.Outlined
                implicitHeight: 48
                icon.name: "arrow-left"
                text: Texts.get("kiosk_gallery_back")
                onClicked: page.model.leave()
            }
            AppText {
                height: 48
                verticalAlignment: Text.AlignVCenter
                role: AppText.Title
                text: page.model.eventName || Texts.get("kiosk_gallery_all")
            }
            AppText {
                height: 48
                verticalAlignment: Text.AlignVCenter
                text: Texts.get("kiosk_gallery_count", {
                    count: page.list.count
                })
            }
            AppButton {
                objectName: "kioskImport"
                implicitHeight: 48
                icon.name: "import"
                text: Texts.get("import_photos")
                onClicked: imports.start()
            }
            QuickReprintButton {
                objectName: "kiosk-quick-reprint"
                implicitHeight: 48
                model: page.model.reprint
            }
        }
        ImportProgress {
            model: page.model.import
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("kiosk_gallery_hint")
            wrapMode: Text.Wrap
        }
        RowLayout {
            spacing: 8

            EventChips {
                Layout.fillWidth: true
                captioned: false
                allText: Texts.get("kiosk_gallery_all")
                allIcon: "image-multiple"
                events: page.model.events
                chosen: page.list.event
                onPicked: id => page.list.event = id
            }
            GalleryFilterChip {
                objectName: "kioskImported"
                accent: Theme.success
                icon.name: "import"
                text: Texts.get("kiosk_gallery_imports") + (page.list.importedCount > 0 ? " " + page.list.importedCount : "")
                selected: page.list.importedOnly
                onClicked: page.list.importedOnly = !page.list.importedOnly
            }
        }
        PrintGrid {
            id: grid

            Layout.fillWidth: true
            Layout.fillHeight: true
            Layout.rightMargin: -gap
            visible: page.list.count > 0
            list: page.list
            widest: 310
            gap: 18
            cellHeight: 370 + gap
            delegate: HomePhotoCard {
                width: grid.cellWidth - grid.gap
                height: 370
                enabled: index < grid.settled
                onClicked: page.model.openGroup(index)
                onPrintAsked: page.model.view(index)
                onFavouriteAsked: page.model.toggleFavourite(path)
                onShareAsked: page.model.share(index)
                onDetailsAsked: details.show(this)
            }
        }
        Item {
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: !grid.visible

            BusySpinner {
                anchors.centerIn: parent
                visible: page.list.loading
            }
            Column {
                objectName: "kioskNoPhotos"
                anchors.centerIn: parent
                visible: !page.list.loading
                spacing: 16

                EmptyStatePanel {
                    icon: "image-multiple"
                    title: Texts.get("gallery_no_photos")
                    message: Texts.get("gallery_no_photos_desc")
                }
                AppButton {
                    objectName: "kioskShoot"
                    anchors.horizontalCenter: parent.horizontalCenter
                    implicitHeight: 56
                    icon.name: "camera"
                    text: Texts.get("kiosk_gallery_shoot")
                    onClicked: page.model.startSession()
                }
            }
        }
        Rectangle {
            id: statistics

            Layout.fillWidth: true
            implicitHeight: 48
            radius: Theme.cardRadius
            color: Theme.surface
            border.color: Theme.outline

            RowLayout {
                anchors.fill: parent
                anchors.leftMargin: 16
                spacing: 10

                Icon {
                    name: "printer"
                    color: Theme.success
                }
                AppText {
                    objectName: "kioskPrinted"
                    Layout.fillWidth: true
                    text: Texts.get("kiosk_gallery_printed", {
                        count: page.list.printedCount
                    })
                }
                IconButton {
                    objectName: "hideStatistics"
                    icon.name: "close"
                    text: Texts.get("kiosk_gallery_hide")
                    onClicked: statistics.visible = false
                }
            }
        }
    }
    PhotoImportDialogs {
        id: imports

        model: page.model.import
    }
    PhotoDetailsDialog {
        id: details
    }
    Loader {
        active: page.model.viewer !== null
        sourceComponent: PhotoViewer {
            model: page.model.viewer
            visible: true
            onClosed: page.model.closeViewer()
        }
    }
    StyleEditor {
        model: page.model.styles
    }
}
