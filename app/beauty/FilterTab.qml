import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Beauty

// The colour of the photos: none, a film, or what the operator has brought in.
CollapsibleSection {
    id: tab

    required property FilterTabModel model

    signal filmChosen

    objectName: "section-filter"
    icon: "filter-outline"
    title: Texts.get("beauty_tab_filter")
    expanded: true

    AppButton {
        objectName: "use-original-filter"
        kind: AppButton.Plain
        icon.name: tab.model.chosen === "original" ? "check-circle" : "image"
        text: Texts.get("beauty_no_filter")
        onClicked: tab.model.choose("original")
    }
    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("beauty_filter_strength")
            color: Theme.text
        }
        AppText {
            role: AppText.Label
            text: Math.round(strength.value * 100) + "%"
        }
    }
    ValueSlider {
        id: strength

        objectName: "filterStrength"
        Layout.fillWidth: true
        value: tab.model.strength
        onMoved: tab.model.setStrength(value)
    }
    FilmControls {
        visible: tab.model.filmName !== ""
        model: tab.model
    }
    OwnFilters {
        model: tab.model
    }
    ColumnLayout {
        Layout.fillWidth: true
        Layout.topMargin: 6
        visible: tab.model.films.length > 0
        spacing: 8

        AppText {
            role: AppText.Label
            text: Texts.get("beauty_films", {
                count: tab.model.filmCount
            })
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("beauty_films_note")
            wrapMode: Text.Wrap
        }
        LayoutRepeater {
            model: tab.model.films

            delegate: FilmGroupCard {
                chosen: tab.model.chosen
                onPicked: id => {
                    tab.model.choose(id);
                    tab.filmChosen();
                }
            }
        }
    }
}
