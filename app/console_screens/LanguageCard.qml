import QtQuick
import Kiosk.Ui
import Kiosk.ConsoleScreens

SectionCard {
    id: card

    required property LanguageModel model

    icon: "translate"
    title: Texts.get("language_title", "界面语言")
    subtitle: Texts.get("language_description", "选择后立即生效，下次启动自动保留。")
    trailing: BusySpinner {
        visible: card.model.saving
    }

    OptionSelector {
        objectName: "language"
        enabled: !card.model.saving
        options: ["system", "zh-CN", "zh-TW", "en-US"]
        labels: ({
                "system": Texts.get("language_system", "跟随系统"),
                "zh-CN": "简体中文",
                "zh-TW": "繁體中文",
                "en-US": "English"
            })
        value: card.model.preference
        onChosen: option => card.model.choose(option)
    }
    AppText {
        role: AppText.Secondary
        text: Texts.get("language_current", "当前显示：{language}", {
            language: card.model.shownLanguage
        })
    }
    AppText {
        role: AppText.Small
        text: Texts.get("language_scope", "界面语言与语音包独立设置；不会修改活动名称、模板文字或已拍照片。")
    }
}
