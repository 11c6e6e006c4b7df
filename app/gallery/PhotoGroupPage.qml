import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.Gallery

// A print, and all that its batch holds.
Rectangle {
    id: page

    required property PhotoGroupModel model

    readonly property real margin: width < 600 ? 16 : 32
    readonly property real room: Math.min(width - 2 * margin, 1360)
    readonly property bool wide: room >= 920
    readonly property var sections: model.sections
    readonly property var prints: sections.filter(section => section.large)
    readonly property var others: sections.filter(section => !section.large)

    color: Theme.page

    ColumnLayout {
        anchors.fill: parent
        spacing: 0

        RowLayout {
            Layout.alignment: Qt.AlignHCenter
            Layout.margins: 12
            Layout.maximumWidth: 1424
            Layout.fillWidth: true
            spacing: 12

            BackButton {
                objectName: "groupBack"
                onClicked: page.model.close()
            }
            Column {
                Layout.fillWidth: true

                AppText {
                    role: AppText.Heading
                    text: Texts.get("group_detail_title")
                }
                AppText {
                    width: parent.width
                    role: AppText.Secondary
                    text: page.model.time + "  " + page.model.event
                    elide: Text.ElideRight
                }
            }
            Row {
                visible: page.width >= 860
                spacing: 6

                Icon {
                    name: "fullscreen"
                    color: Theme.textMuted
                }
                AppText {
                    role: AppText.Small
                    text: Texts.get("group_view_hint")
                }
            }
        }
        Line {}
        Flickable {
            id: scroller

            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: page.model.sections.length > 0
            contentHeight: content.height + 48
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}

            Column {
                id: content

                x: (scroller.width - width) / 2
                y: 24
                width: page.room
                spacing: 24

                Grid {
                    columns: page.wide && page.prints.length > 1 ? 2 : 1
                    columnSpacing: 24
                    rowSpacing: 24

                    Repeater {
                        model: page.prints
                        delegate: PhotoGroupSection {
                            width: page.wide && page.prints.length > 1 ? (page.room - 24) / 2 : Math.min(page.room, 620)
                            tileHeight: Math.max(320, Math.min(620, page.height - 144))
                            styleable: page.model.styleable && modelData.key === "composite"
                            onPicked: place => page.model.view(place)
                            onStyleAsked: page.model.style()
                        }
                    }
                }
                Repeater {
                    model: page.others
                    delegate: PhotoGroupSection {
                        width: page.wide && page.prints.length > 0 ? 680 : page.room
                        onPicked: place => page.model.view(place)
                    }
                }
            }
        }
        Item {
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: !scroller.visible

            BusySpinner {
                anchors.centerIn: parent
                visible: page.model.loading
            }
            EmptyStatePanel {
                objectName: "noGroup"
                anchors.centerIn: parent
                visible: !page.model.loading
                icon: "folder-remove"
                title: Texts.get("group_folder_not_found")
            }
        }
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
