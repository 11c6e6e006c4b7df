import QtQuick
import Kiosk.Ui
import Kiosk.ConsoleScreens

// The operator's settings, one card for each subject. The rooms bring them.
PageColumn {
    id: page

    required property SettingsModel model

    widest: 840

    PageHeader {
        title: Texts.get("settings_title")
        subtitle: Texts.get("settings_subtitle_en")
        leading: BackButton {
            onClicked: page.model.back()
        }

        HeaderChip {
            icon.name: "information-outline"
            text: Texts.get("settings_version") + " " + page.model.version
        }
    }
    CardColumn {
        width: parent.width
        cards: page.model.cards.all
        atOnce: 2
    }
}
