import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

Rectangle {
    id: page

    required property PrintCentreViewModel model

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
                    waiting: page.model.counts[PrintCentreViewModel.Waiting],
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
        RowLayout {
            spacing: Theme.gap

            PrintJobsCard {
                Layout.fillWidth: true
                Layout.fillHeight: true
                model: page.model
            }
            PrintersCard {
                Layout.preferredWidth: 340
                Layout.fillHeight: true
                model: page.model
            }
        }
    }
}
