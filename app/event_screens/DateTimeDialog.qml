import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// A month to choose the day from, and the time of day.
Dialog {
    id: dialog

    property date value: new Date()

    signal chosen(date time)

    function ask(time: date): void {
        value = time;
        show(time.getFullYear(), time.getMonth());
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
    }

    widest: 380

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            IconButton {
                objectName: "previousMonth"
                icon.name: "chevron-left"
                onClicked: dialog.show(days.year, days.month - 1)
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Strong
                text: Texts.get("event_month", {
                    year: days.year,
                    month: days.month + 1
                })
                horizontalAlignment: Text.AlignHCenter
            }
            IconButton {
                objectName: "nextMonth"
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
                readonly property bool isChosen: model.day === dialog.value.getDate() && model.month === dialog.value.getMonth() && model.year === dialog.value.getFullYear()

                objectName: "day-" + model.month + "-" + model.day
                width: days.cell
                height: 40
                text: model.day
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
                    color: cell.isChosen ? Theme.brandText : cell.model.month === days.month ? Theme.text : Theme.trackOff
                }
            }
        }
        RowLayout {
            spacing: 8

            DropDown {
                objectName: "hours"
                Layout.fillWidth: true
                model: Array.from({
                    length: 24
                }, (_, hour) => Texts.get("event_hour", {
                        hour: String(hour).padStart(2, "0")
                    }))
                currentIndex: dialog.value.getHours()
                onActivated: index => dialog.setTime(index, dialog.value.getMinutes())
            }
            DropDown {
                objectName: "minutes"
                Layout.fillWidth: true
                model: Array.from({
                    length: 60
                }, (_, minute) => Texts.get("event_minute", {
                        minute: String(minute).padStart(2, "0")
                    }))
                currentIndex: dialog.value.getMinutes()
                onActivated: index => dialog.setTime(dialog.value.getHours(), index)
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
