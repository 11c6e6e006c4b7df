import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.EventScreens

// "/business-overview": what the events bring in.
Rectangle {
    id: page

    required property BusinessOverviewModel model

    readonly property color orange: "#A57636"
    readonly property bool narrow: width < 850

    color: Theme.page

    component Stat: Rectangle {
        id: stat

        property string label
        property string value
        property color colour

        Layout.fillWidth: page.narrow
        implicitWidth: Math.max(150, number.implicitWidth + 36)
        implicitHeight: 72
        radius: Theme.cardRadius
        color: Theme.surface
        border.color: Theme.outline

        AppText {
            x: 18
            y: 10
            role: AppText.Small
            text: stat.label
        }
        AppText {
            id: number

            x: 18
            y: 30
            role: AppText.Heading
            font.weight: Font.Black
            color: stat.colour
            text: stat.value
        }
    }
    component Amount: RowLayout {
        id: amount

        property string label
        property string value
        property color colour: Theme.text

        width: parent?.width ?? 0

        AppText {
            role: AppText.Small
            text: amount.label
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            horizontalAlignment: Text.AlignRight
            color: amount.colour
            text: amount.value
            elide: Text.ElideRight
        }
    }

    ColumnLayout {
        anchors.fill: parent
        spacing: Theme.gap

        PageHeader {
            title: Texts.get("nav_business")
            leading: BackButton {
                onClicked: page.model.back()
            }

            OptionSelector {
                objectName: "overviewView"
                filled: true
                options: [true, false]
                labels: ({
                        "true": Texts.get("schedule_year_view"),
                        "false": Texts.get("schedule_month_view")
                    })
                value: page.model.yearView
                onChosen: yearView => page.model.yearView = yearView
            }
            IconButton {
                objectName: "showAmounts"
                icon.name: page.model.showsAmounts ? "eye" : "eye-off"
                text: page.model.showsAmounts ? Texts.get("overview_hide") : Texts.get("overview_show")
                onClicked: page.model.showsAmounts = !page.model.showsAmounts
            }
            HeaderChip {
                icon.name: "cloud-check"
                iconColour: Theme.success
                fill: Theme.successTint
                text: Texts.get("overview_sync")
            }
        }
        GridLayout {
            columns: page.narrow ? 1 : 2
            rowSpacing: 12

            PeriodRow {
                Layout.fillWidth: true
                text: page.model.yearView ? Texts.get("schedule_year", {
                    year: page.model.year
                }) : Months.text("overview_month", page.model.year, page.model.month, 1)
                onStepped: by => page.model.step(by)
            }
            RowLayout {
                spacing: Theme.gap

                Stat {
                    objectName: "statReceived"
                    label: page.model.yearView ? Texts.get("overview_year_received") : Texts.get("overview_month_received")
                    value: page.model.sum.contract
                    colour: Theme.success
                }
                Stat {
                    label: Texts.get("overview_pending_now")
                    value: page.model.sum.pending
                    colour: page.orange
                }
                Stat {
                    label: Texts.get("overview_events")
                    value: page.model.sum.count
                    colour: Theme.brand
                }
            }
        }
        PageColumn {
            Layout.fillWidth: true
            Layout.fillHeight: true
            clip: true

            Grid {
                id: months

                readonly property real cell: (width - (columns - 1) * spacing) / columns

                width: parent.width
                visible: page.model.yearView
                columns: page.narrow ? 2 : 4
                spacing: 12

                Repeater {
                    model: 12

                    delegate: Rectangle {
                        id: card

                        required property int index
                        readonly property var account: page.model.months[index]

                        width: months.cell
                        height: 172
                        radius: Theme.cardRadius
                        color: Theme.surface
                        border.color: Theme.outline

                        Column {
                            anchors.fill: parent
                            anchors.margins: 16
                            spacing: 8

                            RowLayout {
                                width: parent.width
                                height: 28

                                AppText {
                                    Layout.fillWidth: true
                                    role: AppText.Section
                                    text: Months.names[card.index]
                                }
                                AppText {
                                    role: AppText.Small
                                    color: card.account.count > 0 ? Theme.brand : Theme.textSecondary
                                    text: Texts.get("schedule_events", {
                                        count: card.account.count
                                    })
                                }
                            }
                            Amount {
                                label: Texts.get("overview_contract")
                                value: card.account.contract
                            }
                            Amount {
                                label: Texts.get("overview_received")
                                value: card.account.received
                                colour: Theme.success
                            }
                            Amount {
                                label: Texts.get("overview_pending")
                                value: card.account.pending
                                colour: page.orange
                            }
                            Amount {
                                label: Texts.get("overview_change")
                                value: card.account.change
                                colour: card.account.isLess ? Theme.danger : Theme.success
                            }
                        }
                    }
                }
            }
            Repeater {
                model: page.model.yearView ? [] : page.model.events

                delegate: Rectangle {
                    id: row

                    required property var modelData

                    width: parent?.width ?? 0
                    height: 72
                    radius: Theme.cardRadius
                    color: Theme.surface
                    border.color: Theme.outline

                    component Cell: AppText {
                        anchors.verticalCenter: parent.verticalCenter
                        width: row.width / 6
                        role: AppText.Label
                        horizontalAlignment: Text.AlignHCenter
                        elide: Text.ElideRight
                    }

                    Column {
                        x: 18
                        anchors.verticalCenter: parent.verticalCenter
                        width: row.width / 2 - 24
                        spacing: 3

                        AppText {
                            width: parent.width
                            role: AppText.Strong
                            text: row.modelData.name
                            elide: Text.ElideRight
                        }
                        AppText {
                            width: parent.width
                            role: AppText.Small
                            text: row.modelData.time
                            elide: Text.ElideRight
                        }
                    }
                    Cell {
                        x: row.width / 2
                        color: Theme.success
                        text: row.modelData.contract
                    }
                    Cell {
                        x: row.width * 4 / 6
                        color: row.modelData.isPending ? page.orange : Theme.textSecondary
                        text: row.modelData.pending
                    }
                    Cell {
                        x: row.width * 5 / 6
                        role: AppText.Small
                        text: Texts.get("overview_equipment", {
                            count: row.modelData.equipment
                        })
                    }
                }
            }
            AppText {
                width: parent.width
                visible: !page.model.yearView && page.model.events.length === 0
                topPadding: 80
                role: AppText.Body
                color: Theme.textSecondary
                horizontalAlignment: Text.AlignHCenter
                text: Texts.get("overview_none")
            }
        }
    }
}
