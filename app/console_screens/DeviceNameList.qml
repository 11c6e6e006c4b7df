import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// The devices of one kind, or that there are none.
Rectangle {
    id: list

    required property string icon
    required property string title
    required property var names
    required property string empty

    Layout.fillWidth: true
    implicitHeight: row.implicitHeight + 24
    radius: Theme.radius
    color: Qt.rgba(Theme.brand.r, Theme.brand.g, Theme.brand.b, 0.06)
    border.color: Qt.rgba(Theme.brand.r, Theme.brand.g, Theme.brand.b, 0.18)

    RowLayout {
        id: row

        anchors.fill: parent
        anchors.margins: 12
        spacing: 10

        Icon {
            Layout.alignment: Qt.AlignTop
            name: list.icon
            color: Theme.brand
        }
        ColumnLayout {
            spacing: 4

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: list.title + "  " + list.names.length
            }
            AppText {
                visible: list.names.length === 0
                role: AppText.Secondary
                text: list.empty
            }
            LayoutRepeater {
                model: list.names
                delegate: RowLayout {
                    id: entry

                    required property string modelData

                    spacing: 8

                    Rectangle {
                        implicitWidth: 6
                        implicitHeight: 6
                        radius: 3
                        color: Theme.brand
                        opacity: 0.7
                    }
                    AppText {
                        Layout.fillWidth: true
                        role: AppText.Secondary
                        text: entry.modelData
                        elide: Text.ElideRight
                    }
                }
            }
        }
    }
}
