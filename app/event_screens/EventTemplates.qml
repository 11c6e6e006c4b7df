import QtQuick
import QtQuick.Templates as T
import Kiosk.EventScreens
import Kiosk.Templates
import Kiosk.Ui

// Which templates guests can choose at the event. The first one that is chosen is the usual one.
Rectangle {
    id: panel

    required property EventEditorModel model

    readonly property var chosen: model.draft.templateIds

    color: Theme.page

    AppText {
        id: title

        x: 20
        y: 16
        role: AppText.Strong
        text: Texts.get("event_templates")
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
    ListView {
        id: series

        anchors.top: title.bottom
        anchors.topMargin: 10
        x: 20
        width: parent.width - 40
        height: 44
        orientation: ListView.Horizontal
        spacing: 8
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        model: ["", ...panel.model.templates.series] // all of them first
        delegate: FilterChip {
            required property string modelData
            required property int index
            readonly property var wish: index === 0 ? undefined : modelData

            objectName: "series-" + index
            text: index === 0 ? Texts.get("event_templates_all") : modelData || Texts.get("event_templates_other")
            selected: wish === panel.model.templates.chosenSeries
            onClicked: panel.model.templates.chosenSeries = wish
        }

        FlickStop {
            list: series
        }
    }
    GridView {
        id: grid

        objectName: "eventTemplates"
        anchors.top: series.bottom
        anchors.topMargin: 12
        anchors.bottom: parent.bottom
        x: 20
        width: parent.width - 28 // each cell ends with its gap
        clip: true
        cacheBuffer: 0 // pictures that nobody sees yet would keep the editor waiting
        reuseItems: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollHandle {}
        cellWidth: Math.floor(width / 2)
        cellHeight: Math.round((cellWidth - 12) / 0.75) + 12
        model: panel.model.templates
        delegate: TemplateCard {
            width: grid.cellWidth - 12
            height: grid.cellHeight - 12
            selected: panel.chosen.includes(templateId)
            tag: panel.model.draft.activeTemplateId === templateId ? Texts.get("event_templates_usual") : ""
            onClicked: panel.model.toggleTemplate(templateId)
        }
    }
    EmptyStatePanel {
        anchors.centerIn: grid
        visible: panel.model.templates.count === 0
        icon: "image-broken-variant"
        title: panel.model.templates.total === 0 ? Texts.get("event_templates_none") : Texts.get("event_templates_none_here")
        message: panel.model.templates.total === 0 ? Texts.get("event_templates_none_hint") : ""
    }
}
