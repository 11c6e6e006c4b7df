import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.PrintScreens

// The jobs of the chosen tab, ten on a page.
ColumnLayout {
    id: pane

    required property PrintTaskMonitorModel model
    property string problem

    readonly property bool printed: model.tab === PrintTaskMonitorModel.Printed

    spacing: 8

    TabStrip {
        objectName: "print-tab"
        Layout.fillWidth: true
        tabs: {
            const counts = pane.model.counts;
            const tabs = [Texts.get("print_tab_waiting", {
                    count: counts[PrintTaskMonitorModel.Waiting]
                }), Texts.get("print_tab_printed", {
                    count: counts[PrintTaskMonitorModel.Printed]
                })];
            if (counts[PrintTaskMonitorModel.Attention] > 0 || pane.model.tab === PrintTaskMonitorModel.Attention)
                tabs.push(Texts.get("print_tab_attention", {
                    count: counts[PrintTaskMonitorModel.Attention]
                }));
            return tabs;
        }
        current: pane.model.tab
        onChosen: index => pane.model.tab = index
    }
    WrappingRow {
        visible: pane.printed && list.count > 0

        AppButton {
            objectName: "print-tick-all"
            kind: AppButton.Plain
            text: pane.model.allTicked ? Texts.get("monitor_tick_none") : Texts.get("monitor_tick_all")
            onClicked: pane.model.tickAll(!pane.model.allTicked)
        }
        AppButton {
            objectName: "print-queue-batch-reprint"
            kind: AppButton.Outlined
            enabled: pane.model.ticked > 0
            text: pane.model.ticked > 0 ? Texts.get("monitor_batch_count", {
                count: pane.model.ticked
            }) : Texts.get("monitor_batch")
            onClicked: copies.open()
        }
        AppButton {
            objectName: "print-queue-reprint-all-activity"
            kind: AppButton.Outlined
            text: Texts.get("monitor_batch_all")
            onClicked: {
                pane.model.tickAll(true);
                copies.open();
            }
        }
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: pane.printed ? Texts.get("monitor_order_printed") : Texts.get("monitor_order_waiting")
        wrapMode: Text.Wrap
    }
    ListView {
        id: list

        objectName: "printJobs"
        Layout.fillWidth: true
        Layout.fillHeight: true
        model: pane.model.jobs
        spacing: 6
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollHandle {}

        SettledRows {
            id: settled

            target: pane.model.jobs
        }

        delegate: PrintJobRow {
            width: list.width - (list.contentHeight > list.height ? 12 : 0) // beside the handle
            enabled: index < settled.count
            canTick: pane.printed
            onClicked: pane.model.select(recordKey)
            onTickAsked: pane.model.tick(recordKey)
        }

        EmptyStatePanel {
            anchors.centerIn: parent
            width: Math.min(implicitWidth, parent.width)
            visible: list.count === 0
            icon: "printer"
            title: {
                if (pane.problem !== "")
                    return Texts.get("print_unreadable", {
                        reason: pane.problem
                    });
                return [Texts.get("print_none_waiting"), Texts.get("print_none_printed"), Texts.get("print_none_attention")][pane.model.tab];
            }
        }
    }
    RowLayout {
        visible: pane.model.pages > 1

        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("monitor_total", {
                count: pane.model.counts[pane.model.tab]
            })
        }
        IconButton {
            objectName: "previousJobs"
            enabled: pane.model.page > 0
            icon.name: "chevron-left"
            text: Texts.get("monitor_previous")
            onClicked: pane.model.page--
        }
        AppText {
            role: AppText.Label
            text: (pane.model.page + 1) + " / " + pane.model.pages
        }
        IconButton {
            objectName: "nextJobs"
            enabled: pane.model.page + 1 < pane.model.pages
            icon.name: "chevron-right"
            text: Texts.get("monitor_next")
            onClicked: pane.model.page++
        }
    }
    CopiesDialog {
        id: copies

        title: Texts.get("reprint_batch_title", {
            count: pane.model.ticked
        })
        message: Texts.get("reprint_batch_hint")
        confirmLabel: Texts.get("reprint_batch_start")
        onConfirmed: pane.model.reprintTicked(copies.count)
    }
}
