import QtQuick
import Kiosk.Ui
import Kiosk.ConsoleScreens

// How the booth's screen stands.
SectionCard {
    id: card

    required property DisplayModel model

    icon: "screen-rotation"
    title: Texts.get("layout_title")
    subtitle: Texts.get("layout_subtitle")

    OptionSelector {
        objectName: "layout"
        options: ["landscape", "portrait"]
        labels: ({
                landscape: Texts.get("layout_landscape"),
                portrait: Texts.get("layout_portrait")
            })
        value: card.model.portrait ? "portrait" : "landscape"
        onChosen: option => card.model.portrait = option === "portrait"
    }
    Remark {
        text: Texts.get("layout_notice")
    }
}
