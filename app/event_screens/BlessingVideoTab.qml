import QtQuick
import Kiosk.Cloud
import Kiosk.EventScreens

// The codes with which this event's guests send their blessings.
Item {
    id: tab

    required property EventEditorModel model

    BlessingVideoPanel {
        anchors.fill: parent
        model: tab.model.blessings
    }
}
