import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.Gallery

// What each event has brought.
Rectangle {
    id: page

    required property SessionHistoryModel model

    color: Theme.page

    ListView {
        id: list

        property real recordsY: 0 // where their card begins

        objectName: "history"
        anchors.fill: parent
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollHandle {}
        model: page.model

        Rectangle { // around the records
            parent: list.contentItem
            z: -1
            y: list.originY + list.recordsY
            width: list.width
            height: list.contentHeight - list.recordsY - 32
            radius: Theme.cardRadius
            color: Theme.surface
            border.color: Theme.outline
        }
        header: Column {
            width: list.width

            PageHeader {
                title: Texts.get("history_title")
                subtitle: Texts.get("history_title_en")
                leading: BackButton {
                    objectName: "historyBack"
                    onClicked: page.model.open("/dashboard")
                }

                HeaderChip {
                    icon.name: "folder"
                    iconColour: Theme.success
                    text: page.model.count + " " + Texts.get("history_total")
                }
                HeaderChip {
                    icon.name: "play-circle"
                    text: Texts.get("history_running")
                }
            }
            Item {
                width: 1
                height: 32
            }
            RowLayout {
                width: parent.width
                spacing: 12

                AppText {
                    Layout.alignment: Qt.AlignTop
                    Layout.topMargin: 10
                    role: AppText.Small
                    font.bold: true
                    text: "001"
                }
                Column {
                    Layout.fillWidth: true

                    AppText {
                        role: AppText.Title
                        text: Texts.get("history_title")
                    }
                    AppText {
                        width: parent.width
                        role: AppText.Secondary
                        font.weight: Font.DemiBold
                        text: Texts.get("history_subtitle")
                        elide: Text.ElideRight
                    }
                }
            }
            Item {
                width: 1
                height: 20
            }
            Grid {
                id: figures

                readonly property int across: page.width < 850 ? 2 : 4

                columns: across
                spacing: Theme.gap

                Repeater {
                    model: [["total", "folder", Theme.success], ["running", "play-circle", Theme.brand], ["completed", "check-circle", Theme.success], ["issues", "alert-circle-outline", Theme.success]]
                    delegate: HistoryFigure {
                        required property var modelData
                        required property int index

                        width: (list.width - (figures.across - 1) * figures.spacing) / figures.across
                        key: "history_" + modelData[0]
                        icon: modelData[1]
                        colour: modelData[2]
                        figure: page.model.shots[index]
                    }
                }
            }
            Item {
                width: 1
                height: 48
                onYChanged: list.recordsY = y + height
            }
            RowLayout {
                x: 20
                width: parent.width - 40
                height: 76
                spacing: 8

                AppText {
                    role: AppText.Section
                    text: Texts.get("history_title")
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Secondary
                    text: Texts.get("history_subtitle")
                    elide: Text.ElideRight
                }
                AppButton {
                    objectName: "historyEdit"
                    kind: AppButton.Plain
                    text: Texts.get("action_edit") + " →"
                    onClicked: page.model.open("/events")
                }
            }
            Line {
                x: 20
                width: parent.width - 40
            }
        }
        delegate: HistoryRow {
            width: list.width
            onGalleryAsked: page.model.open("/gallery")
        }
        footer: Item {
            width: list.width
            height: page.model.count > 0 ? 52 : 320

            BusySpinner {
                anchors.centerIn: parent
                visible: page.model.loading
            }
            EmptyStatePanel {
                objectName: "noHistory"
                anchors.centerIn: parent
                visible: !page.model.loading && page.model.count === 0
                icon: "inbox"
                title: Texts.get("history_none")
                message: Texts.get("history_none_hint")
            }
        }
    }
}
