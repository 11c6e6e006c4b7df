import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.PrintScreens

// The jobs of the chosen tab, the next to print or the newest first.
Rectangle {
    id: card

    required property PrintCentreViewModel model

    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    ColumnLayout {
        anchors.fill: parent
        anchors.margins: 20
        spacing: 8

        TabStrip {
            Layout.fillWidth: true
            tabs: [Texts.get("print_tab_waiting", {
                    count: card.model.counts[PrintCentreViewModel.Waiting]
                }),
                Texts.get("print_tab_printed", {
                    count: card.model.counts[PrintCentreViewModel.Printed]
                }),
                Texts.get("print_tab_attention", {
                    count: card.model.counts[PrintCentreViewModel.Attention]
                })]
            current: card.model.tab
            onChosen: index => card.model.tab = index
        }
        Item {
            Layout.fillWidth: true
            Layout.fillHeight: true

            ListView {
                id: list

                objectName: "printJobs"
                anchors.fill: parent
                model: card.model.jobs
                clip: true
                boundsBehavior: Flickable.StopAtBounds
                T.ScrollBar.vertical: ScrollHandle {}

                delegate: PrintJobRow {
                    width: list.width
                    onReprintAsked: card.model.reprintJob(recordKey)
                    onCancelAsked: card.model.cancelJob(recordKey, jobId)
                    onRemovalAsked: card.model.removeJob(recordKey)
                }
            }
            EmptyStatePanel {
                anchors.centerIn: parent
                visible: list.count === 0
                icon: "printer"
                title: {
                    if (card.model.problem !== "")
                        return Texts.get("print_unreadable", {
                            reason: card.model.problem
                        });
                    return [Texts.get("print_none_waiting"), Texts.get("print_none_printed"), Texts.get("print_none_attention")][card.model.tab];
                }
            }
        }
    }
}
