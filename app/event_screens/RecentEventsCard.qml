import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.EventScreens

// On the workbench: the latest events, each to go on with.
PlainCard {
    id: card

    required property RecentEventsModel model

    readonly property var widths: [0.34, 0.15, 0.15, 0.16, 0.2]

    padding: 22

    component Cell: AppText {
        property int column

        anchors.verticalCenter: parent?.verticalCenter
        width: table.columnWidth(column)
        rightPadding: 12
        role: AppText.Secondary
        elide: Text.ElideRight
    }

    RowLayout {
        spacing: 8

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: Texts.get("recent_title")
        }
        AppButton {
            objectName: "allEvents"
            kind: AppButton.Plain
            text: Texts.get("recent_all")
            onClicked: card.model.showAll()
        }
    }
    AppText {
        Layout.fillWidth: true
        visible: card.model.events.length === 0
        role: AppText.Secondary
        text: Texts.get("recent_none")
        wrapMode: Text.Wrap
    }
    Flickable {
        id: table

        function columnWidth(column: int): real {
            return card.widths[column] * contentWidth;
        }

        Layout.fillWidth: true
        implicitHeight: rows.height
        visible: card.model.events.length > 0
        contentWidth: Math.max(650, width)
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.horizontal: ScrollHandle {}

        Column {
            id: rows

            width: table.contentWidth

            Row {
                height: 36

                Repeater {
                    model: ["recent_event", "recent_shots", "recent_prints", "recent_date", "recent_actions"]

                    delegate: Cell {
                        required property string modelData
                        required property int index

                        column: index
                        role: AppText.Small
                        text: Texts.get(modelData)
                    }
                }
            }
            Repeater {
                model: card.model.events

                delegate: Item {
                    id: row

                    required property var modelData

                    width: rows.width
                    height: 52

                    Line {}
                    Row {
                        height: parent.height

                        Cell {
                            column: 0
                            role: AppText.Label
                            text: row.modelData.name
                        }
                        Cell {
                            column: 1
                            text: Texts.get("event_sheets", {
                                count: row.modelData.shots
                            })
                        }
                        Cell {
                            column: 2
                            text: Texts.get("recent_copies", {
                                count: row.modelData.prints
                            })
                        }
                        Cell {
                            column: 3
                            text: row.modelData.ageKey === "" ? row.modelData.day : Texts.get(row.modelData.ageKey, {
                                count: row.modelData.age
                            })
                        }
                    }
                    AppButton {
                        objectName: "goOn-" + row.modelData.id
                        x: parent.width - Math.max(width, table.columnWidth(4))
                        anchors.verticalCenter: parent.verticalCenter
                        implicitHeight: 40
                        kind: AppButton.Outlined
                        icon.name: "camera"
                        text: Texts.get("recent_continue")
                        onClicked: card.model.goOn(row.modelData.id)
                    }
                }
            }
        }
    }
}
