import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// The events of one day; a tap on one shows its details instead.
Dialog {
    id: dialog

    required property int year
    required property int month
    required property var days // ScheduleDay; other booths may change them meanwhile
    property int number

    readonly property var events: days.find(day => day.day === number)?.events ?? []

    signal eventAsked(string event)

    function ask(day: int): void {
        number = day;
        open();
    }

    onEventsChanged: if (events.length === 0)
        close()

    widest: 480

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            spacing: 10

            AppText {
                role: AppText.Section
                text: Months.text("schedule_day", dialog.year, dialog.month, dialog.number)
            }
            TagBadge {
                text: Texts.get("schedule_events", {
                    count: list.count
                })
            }
            Item {
                Layout.fillWidth: true
            }
            IconButton {
                objectName: "closeDay"
                icon.name: "close"
                text: Texts.get("action_close")
                onClicked: dialog.close()
            }
        }
        ListView {
            id: list

            Layout.fillWidth: true
            Layout.preferredHeight: Math.min(contentHeight, 440)
            clip: true
            spacing: 8
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: dialog.events
            delegate: T.AbstractButton {
                id: row

                required property var modelData
                required property int index

                objectName: "dayEvent-" + index
                width: ListView.view.width
                height: 64
                onClicked: {
                    const event = modelData.event;
                    dialog.close();
                    dialog.eventAsked(event);
                }

                background: Rectangle {
                    radius: 10
                    color: row.down ? Theme.brandTint : "#F4F2ED"
                    border.width: row.visualFocus ? 2 : 1
                    border.color: row.visualFocus ? Theme.brandDark : Theme.outline
                }
                contentItem: RowLayout {
                    spacing: 12

                    Rectangle {
                        Layout.leftMargin: 12
                        implicitWidth: 4
                        implicitHeight: 36
                        radius: 2
                        color: Theme.brand
                    }
                    ColumnLayout {
                        spacing: 2

                        AppText {
                            Layout.fillWidth: true
                            role: AppText.Label
                            text: row.modelData.name
                            elide: Text.ElideRight
                        }
                        AppText {
                            Layout.fillWidth: true
                            role: AppText.Small
                            text: row.modelData.time + (row.modelData.place === "" ? "" : "  📍" + row.modelData.place)
                            elide: Text.ElideRight
                        }
                    }
                    AppText {
                        visible: text !== ""
                        role: AppText.Label
                        color: Theme.success
                        text: row.modelData.amount
                    }
                    Icon {
                        Layout.rightMargin: 8
                        name: "chevron-right"
                        color: Theme.textMuted
                    }
                }
            }
        }
    }
}
