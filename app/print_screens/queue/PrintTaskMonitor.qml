import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// The prints of one event: the list, and the chosen job's photo with what can be done with it.
Rectangle {
    id: monitor

    required property PrintTaskMonitorModel model
    required property QuickReprintModel reprint
    property string problem

    radius: 10
    color: Theme.surface
    border.color: Theme.outline

    ColumnLayout {
        anchors.fill: parent
        anchors.margins: 22
        spacing: 10

        RowLayout {
            spacing: 16

            AppText {
                role: AppText.Section
                text: Texts.get("monitor_title")
            }
            DropDown {
                objectName: "print-task-activity-selector"
                Layout.fillWidth: true
                Layout.maximumWidth: 330
                enabled: count > 0
                model: monitor.model.events
                currentIndex: monitor.model.eventIndex
                displayText: count > 0 ? currentText : Texts.get("monitor_no_event")
                onActivated: index => monitor.model.eventIndex = index
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("monitor_hint")
            wrapMode: Text.Wrap
        }
        GridLayout {
            id: panes

            readonly property bool wide: width >= 620

            columns: wide ? 2 : 1
            columnSpacing: 20
            rowSpacing: 16

            PrintTaskList {
                Layout.fillWidth: !panes.wide
                Layout.preferredWidth: panes.wide ? Math.max(240, Math.min(panes.width * 0.38, 390)) : -1
                Layout.fillHeight: true
                Layout.preferredHeight: 4
                model: monitor.model
                problem: monitor.problem
            }
            PrintTaskDetail {
                Layout.fillWidth: true
                Layout.fillHeight: true
                Layout.preferredHeight: 5
                model: monitor.model
                reprint: monitor.reprint
            }
        }
    }
}
