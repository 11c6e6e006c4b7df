import QtQuick
import Kiosk.Ui
import Kiosk.PrintScreens

// Opens the search for a print that a guest wants again.
AppButton {
    id: button

    required property QuickReprintModel model

    kind: AppButton.Outlined
    busy: model.submitting
    icon.name: "printer"
    text: Texts.get(model.submitting ? "reprint_submitting" : "reprint_button")
    onClicked: dialog.open()

    QuickReprintDialog {
        id: dialog

        model: button.model
    }
}
