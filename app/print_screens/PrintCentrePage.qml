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
            title: "打印与记录"
            subtitle: "补打直接复用已保存成片；多台打印机按顺序分配。"

            HeaderChip {
                icon: "printer"
                label: page.model.summary
            }
            AppButton {
                objectName: "refreshPrinters"
                kind: AppButton.Outlined
                icon.name: "refresh"
                text: "刷新打印机"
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
