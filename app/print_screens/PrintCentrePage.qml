import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

Rectangle {
    id: page

    required property PrintCentreViewModel model

    signal openRoute(string route, var values)

    color: Theme.page

    ColumnLayout {
        anchors.fill: parent
        spacing: Theme.gap

        PageHeader {
            title: Texts.get("print_title")
            subtitle: Texts.get("print_subtitle")

            HeaderChip {
                icon.name: "printer"
                text: Texts.get("print_summary", {
                    waiting: page.model.open,
                    done: page.model.done
                })
            }
            AppButton {
                objectName: "refreshPrinters"
                kind: AppButton.Outlined
                icon.name: "refresh"
                text: Texts.get("print_refresh_printers")
                busy: page.model.listing
                onClicked: page.model.refreshPrinters()
            }
        }
        OptionSelector {
            objectName: "section"
            options: [PrintCentreViewModel.Queue, PrintCentreViewModel.Records, PrintCentreViewModel.Settings]
            labels: [Texts.get("section_queue"), Texts.get("section_records"), Texts.get("section_settings")]
            value: page.model.section
            onChosen: option => page.model.section = option
        }
        Loader {
            Layout.fillWidth: true
            Layout.fillHeight: true
            sourceComponent: [queue, records, settings][page.model.section]
        }
    }

    Component {
        id: queue

        RowLayout {
            id: sides

            spacing: Theme.gap

            PrintTaskMonitor {
                Layout.fillWidth: true
                Layout.fillHeight: true
                model: page.model.monitor
                reprint: page.model.numberReprint
                problem: page.model.problem
            }
            PrintersPanel {
                visible: sides.width >= 1250
                Layout.preferredWidth: 285
                Layout.fillHeight: true
                printers: page.model.printers
                onSettingsAsked: page.model.section = PrintCentreViewModel.Settings
                onTemplatesAsked: page.openRoute("/template-library", {})
            }
        }
    }
    Component {
        id: records

        PrintRecordsSection {
            model: page.model.records
            reprint: page.model.photoReprint
        }
    }
    Component {
        id: settings

        PageColumn {
            id: column

            objectName: "unified-print-settings-scroll"
            clip: true

            GridLayout {
                readonly property bool wide: column.width >= 1000

                width: parent.width - 12
                columns: wide ? 2 : 1
                columnSpacing: Theme.gap
                rowSpacing: Theme.gap

                PrintOptionsPanel {
                    objectName: "print-settings-controls"
                    Layout.alignment: Qt.AlignTop
                    Layout.preferredWidth: 11
                    model: page.model.options
                    onRefreshAsked: page.model.refreshPrinters()
                }
                PrinterProfilesPanel {
                    objectName: "print-settings-profiles"
                    Layout.alignment: Qt.AlignTop
                    Layout.fillWidth: true
                    Layout.preferredWidth: 10
                    model: page.model.profiles
                }
            }
        }
    }
}
