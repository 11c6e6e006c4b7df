import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Cloud
import Kiosk.Ui

// One event's blessings, for the operator to play.
Dialog {
    id: wall

    required property BlessingWallModel model

    readonly property var rows: model.rows

    widest: 640

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            spacing: 8

            Icon {
                name: "filmstrip"
                size: 26
                color: Theme.brand
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Section
                text: wall.model.title
                maximumLineCount: 2
                elide: Text.ElideRight
                wrapMode: Text.Wrap
            }
            AppButton {
                kind: AppButton.Plain
                implicitHeight: 44
                icon.name: "open-in-new"
                text: Texts.get("blessing_wall")
                onClicked: wall.model.openWall()
            }
            IconButton {
                objectName: "closeBlessingWall"
                icon.name: "close"
                text: Texts.get("action_close")
                onClicked: wall.close()
            }
        }
        AppText {
            objectName: "blessingWallCount"
            visible: !wall.model.loading && !wall.model.failed
            role: AppText.Secondary
            text: Texts.get("blessing_wall_count", {
                videos: wall.model.videos,
                codes: wall.model.tables
            })
        }
        ColumnLayout {
            Layout.preferredHeight: 160
            visible: wall.rows.length === 0
            spacing: 12

            BusySpinner {
                Layout.alignment: Qt.AlignHCenter
                visible: wall.model.loading
            }
            AppText {
                objectName: "blessingWallState"
                Layout.fillWidth: true
                visible: !wall.model.loading
                role: AppText.Secondary
                text: wall.model.failed ? Texts.get("blessing_wall_failed") : Texts.get("blessing_wall_none")
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
            }
            AppButton {
                objectName: "retryBlessingWall"
                Layout.alignment: Qt.AlignHCenter
                visible: wall.model.failed
                kind: AppButton.Outlined
                icon.name: "refresh"
                text: Texts.get("action_retry")
                onClicked: wall.model.retry()
            }
        }
        ListView {
            id: list

            Layout.fillWidth: true
            visible: count > 0
            implicitHeight: Math.max(200, Math.min(480, (wall.room.height + 32) / 2))
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: wall.rows.length
            delegate: RowLayout {
                id: row

                required property int index
                readonly property var shown: wall.rows[index]
                readonly property bool isVideo: !(shown?.isHeading ?? true)

                width: list.width - 12
                height: Math.max(isVideo ? 56 : 44, implicitHeight)
                spacing: 12

                Icon {
                    visible: row.isVideo
                    name: "play-circle"
                    color: Theme.brand
                }
                ColumnLayout {
                    spacing: 2

                    AppText {
                        objectName: "blessing" + row.index
                        Layout.fillWidth: true
                        role: row.isVideo ? AppText.Strong : AppText.Label
                        text: row.isVideo ? row.shown.name || Texts.get("blessing_guest") : Texts.get("blessing_table", {
                            table: row.shown?.name || Texts.get("blessing_no_table"),
                            count: row.shown?.videos ?? 0
                        })
                        maximumLineCount: 2
                        elide: Text.ElideRight
                        wrapMode: Text.Wrap
                    }
                    AppText {
                        Layout.fillWidth: true
                        visible: row.isVideo
                        role: AppText.Secondary
                        text: row.shown?.facts ?? ""
                        elide: Text.ElideRight
                    }
                }
                IconButton {
                    objectName: "playBlessing" + row.index
                    visible: row.isVideo
                    icon.name: "open-in-new"
                    text: Texts.get("blessing_play")
                    onClicked: wall.model.play(row.index)
                }
                IconButton {
                    visible: row.isVideo
                    once: true
                    icon.name: "download"
                    text: Texts.get("blessing_download")
                    onClicked: wall.model.download(row.index)
                }
            }
        }
    }
}
