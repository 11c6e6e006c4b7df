import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// A month's days in their weeks. The cells stay when another month is shown.
Item {
    id: view

    required property var days // ScheduleDay

    signal dayAsked(int day)
    signal eventAsked(string event)

    readonly property int weeks: days.length / 7
    readonly property real cellWidth: width / 7
    readonly property real cellHeight: Math.max(84, (height - heading.height) / weeks)

    Row {
        id: heading

        height: 28

        Repeater {
            model: 7

            delegate: AppText {
                required property int index

                width: view.cellWidth
                role: AppText.Caption
                horizontalAlignment: Text.AlignHCenter
                text: Texts.get("event_weekdays")[index]
            }
        }
    }
    Flickable {
        anchors.fill: parent
        anchors.topMargin: heading.height
        contentHeight: view.weeks * view.cellHeight
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollHandle {}

        Repeater {
            model: 42

            delegate: DayCell {
                required property int index

                x: index % 7 * view.cellWidth
                y: Math.floor(index / 7) * view.cellHeight
                width: view.cellWidth - 6
                height: view.cellHeight - 6
                visible: index < view.days.length
                day: view.days[Math.min(index, view.days.length - 1)]
                onClicked: view.dayAsked(day.day)
                onEventAsked: event => view.eventAsked(event)
            }
        }
    }
}
