import QtQuick
import Kiosk.Ui
import Kiosk.ConsoleScreens

// The operator's settings, one card for each subject. The rooms bring them.
PageColumn {
    id: page

    required property CardList model

    PageHeader {
        title: Texts.get("settings_title", "设置")
        subtitle: Texts.get("settings_subtitle_en", "语言 · 屏幕 · 相机预览")
    }
    CardColumn {
        width: parent.width
        cards: page.model
    }
}
