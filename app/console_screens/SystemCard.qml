import QtQuick
import Kiosk.Ui

SectionCard {
    id: card

    property string theme: "light"

    readonly property var themes: ({
            light: Texts.get("settings_theme_light"),
            dark: Texts.get("settings_theme_dark"),
            auto: Texts.get("settings_theme_auto")
        })

    icon: "tune"
    title: Texts.get("settings_system")
    subtitle: Texts.get("settings_system_en")

    SettingRow {
        label: Texts.get("settings_theme")
        subtitle: card.themes[card.theme]

        OptionSelector {
            objectName: "theme"
            options: ["light", "dark", "auto"]
            labels: card.themes
            value: card.theme
            onChosen: theme => card.theme = theme
        }
    }
}
