import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

Grid {
    id: grid

    required property StatisticsModel model

    columns: width < 420 ? 1 : width < 620 ? 2 : 3
    spacing: 16

    component Tile: PlainCard {
        id: tile

        required property string icon
        required property string label
        required property int value
        required property string caption
        property color colour: Theme.brand

        width: (grid.width - (grid.columns - 1) * grid.spacing) / grid.columns
        implicitHeight: 134
        padding: 16
        spacing: 4

        Row {
            spacing: 8

            Icon {
                anchors.verticalCenter: parent.verticalCenter
                name: tile.icon
                size: 18
                color: tile.colour
            }
            AppText {
                role: AppText.Label
                text: tile.label
            }
        }
        AppText {
            role: AppText.Display
            text: tile.value
        }
        AppText {
            role: AppText.Small
            text: tile.caption
        }
    }

    Tile {
        icon: "camera"
        label: Texts.get("home_shots")
        value: grid.model.shots
        caption: Texts.get("home_shots_unit")
    }
    Tile {
        icon: "printer"
        label: Texts.get("home_prints")
        value: grid.model.prints
        caption: Texts.get("home_prints_unit")
        colour: Theme.success
    }
    Tile {
        icon: "timer-sand"
        label: Texts.get("home_composing")
        value: grid.model.composing
        caption: Texts.get("home_composing_unit")
    }
}
