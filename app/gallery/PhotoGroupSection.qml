import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// All photos of one kind in a batch.
Column {
    id: section

    required property var modelData // a GroupSection
    property real tileHeight: 0     // of a print; others take it from their width
    property bool styleable: false

    signal picked(int place)
    signal styleAsked

    readonly property int columns: !modelData.large && width >= 480 ? 2 : 1
    readonly property real tileWidth: modelData.large ? width : Math.min(380, (width - (columns - 1) * 16) / columns)

    spacing: 8

    RowLayout {
        width: parent.width
        spacing: 8

        Icon {
            name: section.modelData.icon
            color: Theme.brand
        }
        AppText {
            role: AppText.Section
            text: Texts.get("group_" + section.modelData.key)
        }
        TagBadge {
            text: section.modelData.photos.length
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: section.modelData.key === "gif" ? Texts.get("group_autoplay") : ""
        }
        AppButton {
            objectName: "groupStyle"
            visible: section.styleable
            kind: AppButton.Outlined
            icon.name: "auto-fix"
            text: Texts.get("compose_ai")
            onClicked: section.styleAsked()
        }
    }
    AppText {
        width: parent.width
        role: AppText.Secondary
        text: Texts.get("group_" + section.modelData.key + "_hint")
        wrapMode: Text.Wrap
    }
    Grid {
        columns: section.columns
        spacing: 16

        Repeater {
            model: section.modelData.photos
            delegate: T.AbstractButton {
                id: tile

                required property var modelData
                required property int index

                objectName: "group-" + section.modelData.key + "-" + index
                width: section.tileWidth
                height: (section.modelData.large ? section.tileHeight : width / 1.5) + 56
                onClicked: section.picked(modelData.place)

                background: Rectangle {
                    radius: Theme.cardRadius
                    color: Theme.surface
                    border.width: tile.visualFocus ? 2 : 1
                    border.color: tile.visualFocus || tile.down ? Theme.brand : Theme.outline
                }
                contentItem: Item {
                    Loader {
                        x: 6
                        y: 6
                        width: parent.width - 12
                        height: parent.height - 62
                        sourceComponent: tile.modelData.file ? playing : still
                    }
                    Column {
                        x: 12
                        y: parent.height - 50
                        width: parent.width - 24

                        AppText {
                            role: AppText.Label
                            text: Texts.get("group_" + section.modelData.key) + " " + String(tile.index + 1).padStart(2, "0")
                        }
                        AppText {
                            width: parent.width
                            role: AppText.Small
                            text: tile.modelData.name
                            elide: Text.ElideMiddle
                        }
                    }
                }
                Component {
                    id: still

                    Rectangle {
                        radius: Theme.radius
                        color: Theme.track

                        Image {
                            id: picture

                            anchors.fill: parent
                            anchors.margins: 4
                            asynchronous: true
                            fillMode: Image.PreserveAspectFit
                            source: tile.modelData.picture
                            sourceSize.width: Math.min(section.modelData.large ? 2400 : 1600, width)
                            sourceSize.height: Math.min(section.modelData.large ? 2400 : 1600, height)
                        }
                        Column {
                            anchors.centerIn: parent
                            visible: picture.status === Image.Error
                            spacing: 8

                            Icon {
                                anchors.horizontalCenter: parent.horizontalCenter
                                name: "image-broken-variant"
                                size: 40
                                color: Theme.textMuted
                            }
                            AppText {
                                role: AppText.Secondary
                                text: Texts.get("gallery_cannot_read")
                            }
                        }
                    }
                }
                Component {
                    id: playing

                    Item {
                        AnimatedImage {
                            anchors.fill: parent
                            fillMode: Image.PreserveAspectFit
                            source: "file://" + encodeURIComponent(tile.modelData.file).replace(/%2F/g, "/")
                        }
                        TagBadge {
                            anchors.right: parent.right
                            anchors.top: parent.top
                            anchors.margins: 8
                            overPicture: true
                            text: "GIF"
                        }
                    }
                }
            }
        }
    }
}
