import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.EventScreens

// "/schedule": which events lie ahead.
Rectangle {
    id: page

    required property ScheduleModel model

    color: Theme.page

    ColumnLayout {
        anchors.fill: parent
        spacing: Theme.gap

        PageHeader {
            title: Texts.get("nav_schedule")
            leading: BackButton {
                onClicked: page.model.back()
            }

            OptionSelector {
                objectName: "scheduleView"
                filled: true
                options: [true, false]
                labels: ({
                        "true": Texts.get("schedule_year_view"),
                        "false": Texts.get("schedule_month_view")
                    })
                value: page.model.yearView
                onChosen: yearView => page.model.yearView = yearView
            }
            HeaderChip {
                icon.name: "calendar-check"
                iconColour: Theme.success
                fill: Theme.successTint
                text: Texts.get("schedule_count", {
                    count: page.model.total
                })
            }
        }
        Rectangle {
            Layout.fillWidth: true
            Layout.fillHeight: true
            radius: Theme.cardRadius
            color: Theme.surface
            border.color: Theme.outline

            ColumnLayout {
                anchors.fill: parent
                anchors.margins: 16
                spacing: 10

                PeriodRow {
                    text: page.model.yearView ? Texts.get("schedule_year", {
                        year: page.model.year
                    }) : Months.text("schedule_month", page.model.year, page.model.month, 1)
                    onStepped: by => page.model.step(by)

                    AppButton {
                        objectName: "showToday"
                        visible: !page.model.yearView
                        kind: AppButton.Plain
                        icon.name: "calendar-today"
                        text: Texts.get("schedule_today")
                        onClicked: page.model.showToday()
                    }
                }
                MonthView {
                    Layout.fillWidth: true
                    Layout.fillHeight: true
                    visible: !page.model.yearView
                    days: page.model.days
                    onDayAsked: day => dayDialog.ask(day)
                    onEventAsked: event => eventDialog.ask(event)
                }
                GridView {
                    id: months

                    Layout.fillWidth: true
                    Layout.fillHeight: true
                    Layout.rightMargin: -12
                    visible: page.model.yearView
                    clip: true
                    interactive: false
                    cellWidth: Math.floor(width / 4)
                    cellHeight: Math.floor(height / 3)
                    model: page.model.yearView ? 12 : 0
                    delegate: MonthCard {
                        required property int index

                        objectName: "month-" + (index + 1)
                        width: months.cellWidth - 12
                        height: months.cellHeight - 12
                        month: page.model.months[index]
                        text: Months.names[index]
                        onClicked: page.model.showMonth(index + 1)
                    }
                }
            }
        }
    }
    ScheduleDayDialog {
        id: dayDialog

        year: page.model.year
        month: page.model.month
        days: page.model.days
        onEventAsked: event => eventDialog.ask(event)
    }
    ScheduleEventDialog {
        id: eventDialog

        objectName: "eventDetails"
        schedule: page.model
    }
}
