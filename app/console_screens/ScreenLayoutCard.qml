import QtQuick
import Kiosk.Ui
import Kiosk.ConsoleScreens

// How the booth's pages stand, and the way to the page that changes it.
SectionCard {
    id: card

    required property ScreenLayoutModel model

    icon: "screen-rotation"
    title: Texts.get("layout_title")
    subtitle: Texts.get("layout_settings_subtitle")

    SettingRow {
        label: Texts.get("layout_direction")
        subtitle: card.model.currentPortrait ? Texts.get("layout_current_portrait") : Texts.get("layout_current_landscape")

        AppButton {
            objectName: "open-screen-layout"
            kind: AppButton.Outlined
            icon.name: "view-dashboard"
            text: Texts.get("layout_open")
            onClicked: card.model.openPage()
        }
    }
}
