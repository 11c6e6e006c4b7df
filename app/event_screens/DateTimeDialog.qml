import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// A day from the calendar, then the time with two taps on a clock.
Dialog {
    id: dialog

    enum Part { Day, Hour, Minute }

    property date value: new Date()
    property int part: DateTimeDialog.Day

    readonly property int thisYear: new Date().getFullYear()
    readonly property var hints: Qt.styleHints

    // The last press on a day or on the clock.
    property point pressedAt
    property real pressTime: 0

    signal chosen(date time)

    function ask(time: date): void {
        const now = new Date();
        const day = time < now ? now : time; // what is over can't be planned
        value = new Date(day.getFullYear(), day.getMonth(), day.getDate(), time.getHours(), time.getMinutes());
        part = DateTimeDialog.Day;
        show(day.getFullYear(), day.getMonth());
        open();
    }
    function show(year: int, month: int): void {
        const first = new Date(year, month, 1);
        days.year = first.getFullYear();
        days.month = first.getMonth();
    }
    function setTime(hours: int, minutes: int): void {
        value = new Date(value.getFullYear(), value.getMonth(), value.getDate(), hours, minutes);
    }
    function setDay(year: int, month: int, day: int): void {
        value = new Date(year, month, day, value.getHours(), value.getMinutes());
        part = DateTimeDialog.Hour;
    }

    // Takes note of a press, and says whether it is the second one of a double tap.
    function isSecondTap(place: point): bool {
        const now = Date.now();
        const isSecond = now - pressTime < hints.mouseDoubleClickInterval && Math.hypot(place.x - pressedAt.x, place.y - pressedAt.y) < 20;
        pressedAt = place;
        pressTime = now;
        return isSecond;
    }

    widest: 380

    component Part: T.AbstractButton {
        id: place

        property int shows

        implicitWidth: number.implicitWidth + 12
        implicitHeight: 48
        onClicked: dialog.part = shows

        contentItem: AppText {
            id: number

            role: AppText.Title
            horizontalAlignment: Text.AlignHCenter
            verticalAlignment: Text.AlignVCenter
            text: place.text
            color: dialog.part === place.shows ? Theme.brand : Theme.textMuted
        }
        background: Rectangle {
            radius: Theme.radius
            color: place.down ? Theme.brandTint : "transparent"
            border.width: place.visualFocus ? 2 : 0
            border.color: Theme.brandDark
        }
    }

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            spacing: 0

            Part {
                objectName: "partDay"
                shows: DateTimeDialog.Day
                text: Qt.formatDateTime(dialog.value, "yyyy/MM/dd")
            }
            Item {
                Layout.fillWidth: true
            }
            Part {
                objectName: "partHour"
                shows: DateTimeDialog.Hour
                text: Qt.formatDateTime(dialog.value, "HH")
            }
            AppText {
                role: AppText.Title
                color: Theme.textMuted
                text: ":"
            }
            Part {
                objectName: "partMinute"
                shows: DateTimeDialog.Minute
                text: Qt.formatDateTime(dialog.value, "mm")
            }
        }
        ColumnLayout {
            id: calendar

            visible: dialog.part === DateTimeDialog.Day
            spacing: 12

            RowLayout {
                IconButton {
                    objectName: "previousMonth"
                    enabled: days.year >= dialog.thisYear || days.month > 0
                    icon.name: "chevron-left"
                    onClicked: dialog.show(days.year, days.month - 1)
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Strong
                    text: Months.text("overview_month", days.year, days.month + 1, 1)
                    horizontalAlignment: Text.AlignHCenter
                }
                IconButton {
                    objectName: "nextMonth"
                    enabled: days.year < dialog.thisYear + 5
                    icon.name: "chevron-right"
                    onClicked: dialog.show(days.year, days.month + 1)
                }
            }
            T.AbstractDayOfWeekRow {
                id: week

                Layout.fillWidth: true
                implicitHeight: 20
                contentItem: Row {
                    Repeater {
                        model: week.source
                        delegate: week.delegate
                    }
                }
                delegate: AppText {
                    required property int day // which one comes first, the machine's language decides

                    width: days.cell
                    role: AppText.Caption
                    text: Texts.get("event_weekdays")[day]
                    horizontalAlignment: Text.AlignHCenter
                }
            }
            T.AbstractMonthGrid {
                id: days

                readonly property real cell: 332 / 7

                Layout.fillWidth: true
                implicitHeight: 6 * 40

                contentItem: Grid {
                    columns: 7

                    Repeater {
                        model: days.source
                        delegate: days.delegate
                    }
                }
                delegate: T.AbstractButton {
                    id: cell

                    required property var model
                    readonly property date date: new Date(model.year, model.month, model.day)
                    readonly property bool isChosen: model.day === dialog.value.getDate() && model.month === dialog.value.getMonth() && model.year === dialog.value.getFullYear()

                    objectName: "day-" + model.month + "-" + model.day
                    width: days.cell
                    height: 40
                    enabled: date >= new Date(dialog.thisYear - 1, 0, 1) && date <= new Date(dialog.thisYear + 5, 0, 1)
                    text: model.day
                    onPressed: dialog.isSecondTap(mapToItem(null, pressX, pressY))
                    onClicked: dialog.setDay(model.year, model.month, model.day)

                    background: Rectangle {
                        radius: 10
                        color: cell.isChosen ? Theme.brand : cell.down ? Theme.brandTint : "transparent"
                        border.width: cell.visualFocus ? 2 : 0
                        border.color: Theme.brandDark
                    }
                    contentItem: AppText {
                        horizontalAlignment: Text.AlignHCenter
                        verticalAlignment: Text.AlignVCenter
                        role: AppText.Secondary
                        text: cell.text
                        color: cell.isChosen ? Theme.brandText : cell.enabled && cell.model.month === days.month ? Theme.text : Theme.trackOff
                    }
                }
            }
        }
        Item {
            Layout.fillWidth: true
            visible: !calendar.visible
            implicitHeight: 328 // as the calendar, so that nothing jumps

            ClockFace {
                objectName: "clock"
                anchors.centerIn: parent
                showsHours: dialog.part === DateTimeDialog.Hour
                isSecondTap: dialog.isSecondTap
                value: showsHours ? dialog.value.getHours() : dialog.value.getMinutes()
                onMoved: number => showsHours ? dialog.setTime(number, dialog.value.getMinutes()) : dialog.setTime(dialog.value.getHours(), number)
                onChosen: dialog.part = DateTimeDialog.Minute
            }
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight

            AppButton {
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "takeTime"
                text: Texts.get("action_confirm")
                onClicked: {
                    dialog.close();
                    dialog.chosen(dialog.value);
                }
            }
        }
    }
}
