import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// The events by which the gallery can be narrowed, in one line. The one without an id stands for all of them.
ColumnLayout {
    id: strip

    required property var events
    required property string chosen
    property bool captioned: true
    property string allText: Texts.get("gallery_all_events")
    property string allIcon: "layers"

    signal picked(string id)

    spacing: 6

    AppText {
        visible: strip.captioned
        role: AppText.Secondary
        text: Texts.get("gallery_select_event")
    }
    ListView {
        id: chips

        Layout.fillWidth: true
        implicitHeight: 40
        orientation: ListView.Horizontal
        spacing: 8
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        model: strip.events
        delegate: GalleryFilterChip {
            required property var modelData

            objectName: "gallery-event-" + modelData.id
            width: Math.min(implicitWidth, 260)
            icon.name: !modelData.id ? strip.allIcon : modelData.active ? "check-circle" : ""
            outline: modelData.active ? 2 : 1
            text: modelData.id ? modelData.name : strip.allText
            selected: strip.chosen === modelData.id
            onClicked: strip.picked(modelData.id)
        }

        FlickStop {
            list: chips
        }
    }
}
