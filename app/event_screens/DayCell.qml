import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// A day of the month with its events. Today has the colour of today, whatever happens.
T.AbstractButton {
    id: cell

    required property var day // ScheduleDay

    signal eventAsked(string event)

    objectName: day.day > 0 ? "day-" + day.day : ""
    enabled: day.events.length > 0 // else there is nothing to show

    background: Rectangle {
        radius: Theme.radius
        color: cell.day.day === 0 ? "#FAFAFC" : cell.day.isToday || cell.down ? Theme.brandTint : cell.day.events.length > 0 ? "#FFF8F0" : Theme.surface
        border.width: cell.day.day === 0 ? 0 : cell.visualFocus ? 2 : 1
        border.color: cell.visualFocus ? Theme.brandDark : cell.day.isToday ? "#4DC85432" : "#80E5E5DD"
    }
    contentItem: Item {
        visible: cell.day.day > 0

        AppText {
            objectName: "number-" + cell.day.day
            x: 8
            y: 5
            role: AppText.Label
            font.weight: cell.day.isToday ? Font.Black : Font.DemiBold
            color: cell.day.isToday ? Theme.brand : Theme.text
            text: cell.day.day
        }
        Rectangle {
            anchors.right: parent.right
            anchors.rightMargin: 6
            y: 6
            visible: cell.day.events.length > 1
            width: Math.max(18, count.implicitWidth + 10)
            height: 18
            radius: 9
            color: Theme.brand

            AppText {
                id: count

                anchors.centerIn: parent
                role: AppText.Caption
                color: Theme.brandText
                text: cell.day.events.length
            }
        }
        ListView {
            x: 4
            y: 28
            width: parent.width - 8
            height: parent.height - 32
            visible: cell.day.events.length > 0
            interactive: contentHeight > height
            clip: true
            spacing: 3
            boundsBehavior: Flickable.StopAtBounds
            model: cell.day.events
            delegate: T.AbstractButton {
                id: chip

                required property var modelData

                objectName: "event-" + modelData.event
                width: ListView.view.width
                height: 24
                onClicked: cell.eventAsked(modelData.event)

                background: Rectangle {
                    radius: 5
                    color: chip.down ? "#40C85432" : "#1AC85432"
                }
                contentItem: AppText {
                    leftPadding: 6
                    verticalAlignment: Text.AlignVCenter
                    role: AppText.Small
                    color: Theme.brandDark
                    text: (chip.modelData.begin + " " + chip.modelData.name).trim()
                    elide: Text.ElideRight
                }
            }
        }
    }
}
