import QtQuick
import Kiosk.Ui
import Kiosk.ConsoleScreens

// The operator's settings, one card for each subject. The rooms bring them.
PageColumn {
    id: page

    required property CardList model

    widest: 840

    PageHeader {
        title: Texts.get("settings_title")
        subtitle: Texts.get("settings_subtitle_en")
    }
    CardColumn {
        width: parent.width
        cards: page.model
    }
}
