import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Beauty

// What one sees of a film beside its colours.
Rectangle {
    id: controls

    required property FilterTabModel model

    readonly property var rows: [
        {
            key: "grain",
            from: 0,
            to: 0.15,
            shown: value => Math.round(value / 0.15 * 100) + "%"
        },
        {
            key: "grainSize",
            from: 0.25,
            to: 4,
            shown: value => value.toFixed(2) + "×"
        },
        {
            key: "halation",
            from: 0,
            to: 2,
            shown: value => Math.round(value * 100) + "%"
        },
        {
            key: "halationThreshold",
            from: 0.1,
            to: 1,
            shown: value => Math.round(value * 100) + "%"
        },
        {
            key: "vignette",
            from: 0,
            to: 1,
            shown: value => Math.round(value * 100) + "%"
        }
    ]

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
        Repeater {
            model: controls.rows

            delegate: ColumnLayout {
                id: row

                required property var modelData

                Layout.fillWidth: true
                spacing: 0

                RowLayout {
                    Layout.fillWidth: true

                    AppText {
                        Layout.fillWidth: true
                        role: AppText.Secondary
                        text: Texts.get("beauty_film_" + row.modelData.key)
                        color: Theme.text
                    }
                    AppText {
                        role: AppText.Small
                        text: row.modelData.shown(slider.value)
                    }
                }
                ValueSlider {
                    id: slider

                    objectName: "film-" + row.modelData.key
                    Layout.fillWidth: true
                    from: row.modelData.from
                    to: row.modelData.to
                    onMoved: controls.model.setEffect(row.modelData.key, value)

                    Binding on value {
                        when: !slider.pressed
                        value: controls.model.effects[row.modelData.key]
                        restoreMode: Binding.RestoreNone
                    }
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
