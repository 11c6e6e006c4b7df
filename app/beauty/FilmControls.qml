import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Beauty

// What one sees of a film beside its colours.
Rectangle {
    id: controls

    required property FilterTabModel model

    readonly property var rows: ["grain", "grainSize", "halation", "halationThreshold", "vignette"]

    function shown(key: string, value: real): string {
        if (key === "grainSize")
            return value.toFixed(2) + "×";
        const whole = key === "grain" ? model.effectLimits[key].most : 1;
        return Math.round(100 * value / whole) + "%";
    }

    Layout.fillWidth: true
    implicitHeight: column.implicitHeight + 24
    radius: 10
    color: "#FBF5EE"
    border.color: Theme.outline

    ColumnLayout {
        id: column

        anchors.fill: parent
        anchors.margins: 12
        spacing: 4

        AppText {
            role: AppText.Label
            text: Texts.get("beauty_film_texture")
        }
        AppText {
            role: AppText.Small
            text: controls.model.filmName ? Texts.get("look_" + controls.model.chosen) : ""
        }
        LayoutRepeater {
            model: controls.rows

            delegate: ColumnLayout {
                id: row

                required property string modelData

                Layout.fillWidth: true
                spacing: 0

                RowLayout {
                    Layout.fillWidth: true

                    AppText {
                        Layout.fillWidth: true
                        role: AppText.Secondary
                        text: Texts.get("beauty_film_" + row.modelData)
                        color: Theme.text
                    }
                    AppText {
                        role: AppText.Small
                        text: controls.shown(row.modelData, slider.value)
                    }
                }
                ValueSlider {
                    id: slider

                    objectName: "film-" + row.modelData
                    Layout.fillWidth: true
                    from: controls.model.effectLimits[row.modelData].least
                    to: controls.model.effectLimits[row.modelData].most
                    value: controls.model.effects[row.modelData]
                    onMoved: controls.model.setEffect(row.modelData, value)
                }
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("beauty_film_note")
            wrapMode: Text.Wrap
        }
        AppButton {
            objectName: "resetFilm"
            Layout.alignment: Qt.AlignRight
            kind: AppButton.Plain
            text: Texts.get("beauty_film_reset")
            onClicked: controls.model.resetEffects()
        }
    }
}
