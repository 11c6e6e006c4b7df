import QtQuick
import Kiosk.Ui

// A note for the operator: printers take their settings from their profiles, not from here.
SectionCard {
    id: card

    property bool automatic: false
    property string paper: "4R"
    property string quality: "Standard"

    readonly property var qualities: ({
            Draft: Texts.get("settings_quality_draft"),
            Standard: Texts.get("settings_quality_standard"),
            High: Texts.get("settings_quality_high")
        })

    icon: "printer"
    title: Texts.get("settings_print")
    subtitle: Texts.get("settings_print_en")

    SettingRow {
        label: Texts.get("settings_auto_print")

        SettingsSwitch {
            objectName: "autoPrint"
            value: card.automatic
            onChangeAsked: on => card.automatic = on
        }
    }
    SettingRow {
        label: Texts.get("settings_paper_size")
        subtitle: card.paper

        OptionSelector {
            objectName: "paperSize"
            options: ["4R", "5R", "6R", "A4"]
            value: card.paper
            onChosen: paper => card.paper = paper
        }
    }
    SettingRow {
        label: Texts.get("settings_print_quality")
        subtitle: card.qualities[card.quality]

        OptionSelector {
            objectName: "printQuality"
            options: ["Draft", "Standard", "High"]
            labels: card.qualities
            value: card.quality
            onChosen: quality => card.quality = quality
        }
    }
}
