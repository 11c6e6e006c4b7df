import QtQuick
import Kiosk.Ui
import Kiosk.ConsoleScreens

SectionCard {
    id: card

    required property LanguageModel model

    icon: "translate"
    title: Texts.get("language_title")
    subtitle: Texts.get("language_description")
    trailing: BusySpinner {
        visible: card.model.saving
    }

    OptionSelector {
        objectName: "language"
        enabled: !card.model.saving
        optionWidth: 132
        options: ["system", "zh-CN", "zh-TW", "en-US"]
        labels: ({
                "system": Texts.get("language_system"),
                "zh-CN": "简体中文",
                "zh-TW": "繁體中文",
                "en-US": "English"
            })
        value: card.model.preference
        onChosen: option => card.model.choose(option)
    }
    AppText {
        role: AppText.Secondary
        text: Texts.get("language_current", {
            language: card.model.shownLanguage
        })
    }
    Remark {
        text: Texts.get("language_scope")
    }
}
