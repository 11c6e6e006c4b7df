import QtQuick
import Kiosk.Ui
import Kiosk.ConsoleScreens

// The operator's settings, one card for each subject.
PageColumn {
    id: page

    required property SettingsModel model

    widest: 840

    PageHeader {
        title: Texts.get("settings_title")
        subtitle: Texts.get("settings_subtitle_en")
    }
    LanguageCard {
        model: page.model.language
    }
    DisplayCards {
        model: page.model.display
    }
}
