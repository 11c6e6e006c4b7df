import QtQuick
import Kiosk.Ui
import Kiosk.EventScreens

// On the workbench: the shortest way to a new event.
AppButton {
    id: button

    required property RecentEventsModel model

    objectName: "newEvent"
    width: parent?.width ?? 0
    implicitHeight: 48
    icon.name: "plus"
    text: Texts.get("event_create")
    onClicked: model.createEvent()

    EventEditorLoader {
        editing: button.model.editing
    }
}
