import QtQuick
import Kiosk.Ui
import Kiosk.GuestScreens

// The latest guest's photo in other colours, for one more print.
PageColumn {
    id: page

    required property EnhanceModel model

    readonly property bool wide: width >= 850

    PageHeader {
        title: Texts.get("enhance_title")
        subtitle: Texts.get("enhance_title_en")
        leading: BackButton {
            onClicked: page.model.back()
        }

        HeaderChip {
            icon.name: "auto-fix"
            text: Texts.get("enhance_count", {
                count: page.model.filters.length
            })
            fill: Theme.brandTint
        }
    }
    Item {
        width: parent.width
        height: page.wide ? Math.max(preview.height, panel.height) : panel.y + panel.height

        EnhancePreview {
            id: preview

            width: page.wide ? (parent.width - 28) * 0.6 : parent.width
            height: 520
            model: page.model
        }
        EnhancePanel {
            id: panel

            x: parent.width - width
            y: page.wide ? 0 : preview.height + 16
            width: page.wide ? (parent.width - 28) * 0.4 : parent.width
            model: page.model
        }
    }
}
