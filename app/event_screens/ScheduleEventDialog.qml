import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.EventScreens

// All that an operator needs to know about one event on its day.
Dialog {
    id: dialog

    required property ScheduleModel schedule
    property string event
    property var details // ScheduleDetails

    function ask(eventId: string): void {
        event = eventId;
        if (update())
            open();
    }
    function update(): bool {
        const now = schedule.details(event);
        if (now)
            details = now;
        return now !== undefined;
    }

    Connections {
        target: dialog.schedule

        function onChanged(): void {
            if (dialog.opened && !dialog.update())
                dialog.close(); // another booth has deleted it
        }
    }

    component Money: Rectangle {
        id: money

        property string label
        property string value
        property color colour

        Layout.fillWidth: true
        implicitWidth: 60
        implicitHeight: 62
        radius: Theme.radius
        color: Qt.rgba(colour.r, colour.g, colour.b, 0.08)

        AppText {
            x: 12
            y: 8
            role: AppText.Small
            text: money.label
        }
        AppText {
            x: 12
            y: 30
            width: parent.width - 16
            role: AppText.Strong
            color: money.colour
            text: money.value
            elide: Text.ElideRight
        }
    }

    widest: 420

    contentItem: Flickable {
        implicitHeight: Math.min(column.implicitHeight, dialog.room.height - 2 * dialog.padding)
        contentHeight: column.implicitHeight
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollHandle {}

        ColumnLayout {
            id: column

            width: parent.width
            spacing: 10

            RowLayout {
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Section
                    text: dialog.details?.name ?? ""
                    wrapMode: Text.Wrap
                }
                IconButton {
                    objectName: "closeDetails"
                    Layout.alignment: Qt.AlignTop
                    icon.name: "close"
                    text: Texts.get("action_close")
                    onClicked: dialog.close()
                }
            }
            AppText {
                Layout.fillWidth: true
                visible: text !== ""
                role: AppText.Secondary
                text: dialog.details?.subtitle ?? ""
                wrapMode: Text.Wrap
            }
            LayoutRepeater {
                model: dialog.details?.facts ?? []

                delegate: RowLayout {
                    id: fact

                    required property var modelData
                    readonly property bool isBreak: modelData.icon === ""
                    readonly property bool isCount: ["schedule_shots", "schedule_prints"].includes(modelData.key)

                    spacing: 10

                    Line {
                        visible: fact.isBreak
                    }
                    Icon {
                        Layout.alignment: Qt.AlignTop
                        visible: !fact.isBreak
                        name: fact.modelData.icon
                        size: 18
                        color: Theme.textMuted
                    }
                    AppText {
                        Layout.alignment: Qt.AlignTop
                        Layout.preferredWidth: 64
                        visible: !fact.isBreak
                        role: AppText.Small
                        text: fact.isBreak ? "" : Texts.get(fact.modelData.key)
                    }
                    AppText {
                        Layout.fillWidth: true
                        visible: !fact.isBreak
                        role: AppText.Label
                        text: fact.isCount ? Texts.get("event_sheets", {
                            count: fact.modelData.value
                        }) : fact.modelData.value
                        wrapMode: Text.Wrap
                    }
                }
            }
            RowLayout {
                spacing: 8

                Money {
                    label: Texts.get("event_deposit")
                    value: dialog.details?.deposit ?? ""
                    colour: Theme.success
                }
                Money {
                    label: Texts.get("event_balance")
                    value: dialog.details?.balance ?? ""
                    colour: Theme.brand
                }
                Money {
                    label: Texts.get("event_pending")
                    value: dialog.details?.pending ?? ""
                    colour: "#A57636"
                }
            }
            Rectangle {
                Layout.fillWidth: true
                visible: note.text !== ""
                implicitHeight: note.implicitHeight + 20
                radius: Theme.radius
                color: "#F8F0DF"

                Icon {
                    x: 10
                    y: 10
                    name: "receipt"
                    size: 18
                    color: "#A57636"
                }
                AppText {
                    id: note

                    x: 38
                    y: 10
                    width: parent.width - 48
                    role: AppText.Secondary
                    text: dialog.details?.amountNote ?? ""
                    wrapMode: Text.Wrap
                }
            }
        }
    }
}
