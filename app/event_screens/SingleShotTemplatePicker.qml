import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.EventScreens
import Kiosk.Ui

// The templates into which photographers' photos are laid, one photo in each.
Rectangle {
    id: panel

    required property EventEditorModel model

    readonly property var chosen: model.draft.photographerTemplateIds

    color: Theme.page

    component GroupHeading: T.AbstractButton {
        id: heading

        required property string subtitle
        required property bool isOpen

        implicitHeight: 52

        background: Rectangle {
            radius: Theme.radius
            color: heading.down ? Theme.track : "transparent"
            border.width: heading.visualFocus ? 2 : 0
            border.color: Theme.brandDark
        }
        contentItem: RowLayout {
            ColumnLayout {
                spacing: 0

                AppText {
                    Layout.fillWidth: true
                    role: AppText.Secondary
                    font.weight: Font.DemiBold
                    color: Theme.text
                    text: heading.text
                    elide: Text.ElideRight
                }
                Remark {
                    text: heading.subtitle
                }
            }
            Icon {
                name: heading.isOpen ? "chevron-up" : "chevron-down"
                color: Theme.textSecondary
            }
        }
    }

    AppText {
        id: title

        x: 20
        y: 16
        role: AppText.Strong
        font.pixelSize: 16
        text: Texts.get("photographer_templates")
    }
    TagBadge {
        anchors.right: parent.right
        anchors.rightMargin: 20
        anchors.verticalCenter: title.verticalCenter
        colour: panel.chosen.length > 0 ? Theme.brand : Theme.textSecondary
        text: Texts.get("event_templates_count", {
            count: panel.chosen.length
        })
    }
    Remark {
        id: hint

        anchors.top: title.bottom
        anchors.topMargin: 4
        x: 20
        width: parent.width - 40
        text: Texts.get("photographer_templates_hint")
    }
    ListView {
        id: list

        readonly property int gap: 10
        readonly property real cardWidth: Math.floor((width - 8 - gap) / 2) // the handle stands beside them

        objectName: "photographerTemplates"
        anchors.top: hint.bottom
        anchors.topMargin: 8
        anchors.bottom: parent.bottom
        x: 20
        width: parent.width - 32
        clip: true
        cacheBuffer: 0 // pictures that nobody sees yet would keep the editor waiting
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollHandle {}
        model: panel.model.photographer.designs
        delegate: Column {
            id: row

            required property int index
            required property bool isHeading
            required property string label
            required property int count
            required property int chosen
            required property bool isOpen
            required property var designs

            GroupHeading {
                objectName: "templateGroup-" + row.index
                visible: row.isHeading
                width: 2 * list.cardWidth + list.gap
                text: row.label || Texts.get("event_templates_other")
                subtitle: row.chosen > 0 ? Texts.get("photographer_templates_group_chosen", {
                    count: row.count,
                    chosen: row.chosen
                }) : Texts.get("photographer_templates_group", {
                    count: row.count
                })
                isOpen: row.isOpen
                onClicked: panel.model.photographer.designs.toggleGroup(row.index)
            }
            Row {
                spacing: list.gap
                bottomPadding: row.designs.length > 0 ? list.gap : 0

                Repeater {
                    model: row.designs

                    delegate: TemplateCard {
                        required property var modelData

                        width: list.cardWidth
                        height: Math.round(width / 0.78)
                        templateId: modelData.templateId
                        name: modelData.name
                        preview: modelData.preview
                        selected: panel.chosen.includes(templateId)
                        tag: modelData.isLandscape ? Texts.get("photographer_landscape") : Texts.get("photographer_portrait")
                        tagColour: modelData.isLandscape ? "#2F6FE0" : "#D97706"
                        tagGround: modelData.isLandscape ? "#E8F1FF" : "#FFF1E8"
                        onClicked: panel.model.togglePhotographerTemplate(templateId)
                    }
                }
            }
        }
    }
    EmptyStatePanel {
        anchors.centerIn: list
        visible: panel.model.photographer.designs.count === 0
        icon: "image-broken-variant"
        title: Texts.get("event_templates_none")
        message: Texts.get("event_templates_none_hint")
    }
}
