import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// A month of the year with its first events.
T.AbstractButton {
    id: card

    required property var month // ScheduleMonth

    background: Rectangle {
        radius: Theme.cardRadius
        color: card.month.isCurrent || card.down ? Theme.brandTint : "#F4F2ED"
        border.width: card.visualFocus ? 2 : 1
        border.color: card.visualFocus ? Theme.brandDark : card.month.isCurrent ? "#4DC85432" : Theme.outline
    }
    contentItem: Item {
        AppText {
            x: 14
            y: 12
            role: AppText.Section
            text: card.text
        }
        AppText {
            x: 14
            y: 40
            role: AppText.Secondary
            color: card.month.count > 0 ? Theme.brand : Theme.textSecondary
            text: Texts.get("schedule_events", {
                count: card.month.count
            })
        }
        Column {
            x: 14
            y: 70
            width: parent.width - 28

            Repeater {
                model: card.month.names

                delegate: AppText {
                    required property string modelData

                    width: parent.width
                    role: AppText.Small
                    text: modelData
                    elide: Text.ElideRight
                }
            }
        }
    }
}
