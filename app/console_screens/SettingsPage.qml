import QtQuick
import Kiosk.Ui
import Kiosk.ConsoleScreens

// The operator's settings, one card for each subject.
PageColumn {
    id: page

    required property LanguageModel model

    PageHeader {
        width: parent.width
        title: Texts.get("settings_title", "设置")
        subtitle: Texts.get("settings_subtitle_en", "语言 · 拍摄 · 存储")
    }
    LanguageCard {
        model: page.model
    }
}
