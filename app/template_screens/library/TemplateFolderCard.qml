import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Templates
import Kiosk.Ui

// A folder of templates, fanned out.
T.AbstractButton {
    id: item

    required property var folder // {series, name, count, previews}
    property bool showsSeries: false
    property bool countAtLeft: false
    property Component thumbnail: Component { // of one of the previews
        TemplateRenderer {
            readonly property var place: parent

            preview: place.modelData
        }
    }

    objectName: "folderCard-" + folder.name
    text: folder.name

    background: Rectangle {
        radius: Theme.cardRadius
        color: item.down ? Theme.brandTint : Theme.surface
        border.width: item.visualFocus ? 2 : 1.5
        border.color: item.visualFocus ? Theme.brand : "#59C85432"
    }
    contentItem: Item {
        TemplateCardStack {
            x: 12
            y: 12
            width: parent.width - 24
            height: 0.56 * parent.height - 12 // the cards behind reach below it
            cards: item.folder.previews
            card: item.thumbnail
        }
        Rectangle {
            x: item.countAtLeft ? 8 : parent.width - width - 8
            y: 8
            width: count.implicitWidth + 16
            height: 24
            radius: 12
            color: "#8C000000"

            AppText {
                id: count

                anchors.centerIn: parent
                role: AppText.Small
                color: "white"
                text: Texts.get("lib_folder_count", {
                    count: item.folder.count
                })
            }
        }
        ColumnLayout {
            x: 10
            y: 0.6 * parent.height + 10
            width: parent.width - 20
            spacing: 8

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: item.folder.name
                elide: Text.ElideRight
            }
            RowLayout {
                TagBadge {
                    text: item.showsSeries ? item.folder.series : Texts.get("lib_group")
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Small
                    text: Texts.get("lib_templates", {
                        count: item.folder.count
                    })
                    horizontalAlignment: Text.AlignRight
                }
            }
        }
    }
}
