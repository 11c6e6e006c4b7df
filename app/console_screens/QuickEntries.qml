import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

// The ways to what the operator needs most.
Grid {
    id: grid

    required property QuickEntriesModel model

    readonly property var entries: [
        ["/session-flow", "camera", "home_new_session"],
        ["/template-editor", "view-quilt", "home_edit_template"],
        ["/gallery", "image-multiple", "home_view_gallery"],
        ["/device-center", "cellphone-link", "home_device_mgmt"],
        ["/events", "calendar-text", "event_list"],
        ["/settings", "settings", "home_system_settings"],
        ["/screensaver", "image-album", "home_screensaver"],
        ["/beauty-filter", "face", "home_beauty"]
    ]
    readonly property real entryWidth: (width - (columns - 1) * spacing) / columns

    columns: width < 560 ? 2 : width < 1000 ? 3 : 4
    spacing: Theme.gap

    Repeater {
        model: grid.entries
        delegate: AppButton {
            id: entry

            required property var modelData

            objectName: "quick" + modelData[0]
            kind: AppButton.Outlined
            width: grid.entryWidth
            implicitHeight: 56
            icon.name: modelData[1]
            text: Texts.get(modelData[2])
            onClicked: grid.model.open(modelData[0])

            Icon {
                anchors.right: parent.right
                anchors.rightMargin: 14
                anchors.verticalCenter: parent.verticalCenter
                name: "chevron-right"
                size: 18
                color: Theme.textMuted
            }
        }
    }
}
