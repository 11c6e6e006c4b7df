import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// A printer with what it is and how it is.
RowLayout {
    id: state

    required property var printer // PrinterRow

    spacing: 10

    Icon {
        name: "printer"
        color: Theme.textSecondary
    }
    ColumnLayout {
        spacing: 2

        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            text: state.printer.name
            elide: Text.ElideRight
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: state.printer.kind
            elide: Text.ElideRight
        }
    }
    StatusPill {
        text: state.printer.status
        colour: [Theme.textMuted, Theme.success, Theme.brand, Theme.danger][state.printer.condition]
    }
}
