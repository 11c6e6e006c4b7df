import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// The photos that the template asks for, and which of them are taken.
Rectangle {
    id: panel

    required property CaptureScreenModel model

    signal switchTemplate

    implicitHeight: column.height + 32
    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    Column {
        id: column

        x: 16
        y: 16
        width: parent.width - 32

        AppText {
            role: AppText.Section
            text: Texts.get("capture_photos")
        }
        AppText {
            topPadding: 6
            bottomPadding: 16
            role: AppText.Secondary
            text: Texts.get("capture_kept_count", {
                count: panel.model.keptCount,
                total: panel.model.photos.length
            })
        }
        Grid {
            id: rows

            columns: column.width > 600 ? 2 : 1
            spacing: 12

            Repeater {
                model: panel.model.photos

                PhotoPanelRow {
                    required property int index
                    required property var modelData

                    width: (column.width - (rows.columns - 1) * rows.spacing) / rows.columns
                    number: index + 1
                    photo: modelData
                    current: panel.model.shot === number
                    locked: panel.model.tools.locked
                    onView: panel.model.review.view(index)
                }
            }
        }
        Item {
            width: 1
            height: 12
        }
        Line {}
        AppText {
            width: parent.width
            topPadding: 8
            role: AppText.Secondary
            text: panel.model.templateName || Texts.get("capture_current_template")
            wrapMode: Text.Wrap
            maximumLineCount: 2
            elide: Text.ElideRight
        }
        Item {
            width: 1
            height: 10
        }
        AppButton {
            objectName: "switchTemplate"
            width: parent.width
            implicitHeight: 56
            kind: AppButton.Outlined
            enabled: !panel.model.tools.locked
            icon.name: "view-quilt"
            text: Texts.get("capture_switch_template")
            onClicked: panel.switchTemplate()
        }
    }
}
