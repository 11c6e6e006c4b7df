import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// Films of one kind. Closed, it has no tiles, so nothing is read for it.
Rectangle {
    id: group

    required property var modelData // a FilmGroup
    required property string chosen

    property bool expanded: false

    signal picked(string id)

    Layout.fillWidth: true
    implicitHeight: column.height
    radius: 10
    color: "transparent"
    border.color: Theme.outline
    Component.onCompleted: expanded = modelData.films.some(film => film.id === chosen)

    Column {
        id: column

        width: parent.width

        T.AbstractButton {
            id: header

            objectName: "didur-group-" + group.modelData.name
            width: parent.width
            height: 48
            horizontalPadding: 12
            text: Texts.get(group.modelData.text)
            onClicked: group.expanded = !group.expanded

            background: Rectangle {
                radius: 10
                color: header.down ? Theme.page : "transparent"
                border.width: header.visualFocus ? 2 : 0
                border.color: Theme.brandDark
            }
            contentItem: RowLayout {
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Label
                    text: header.text
                }
                AppText {
                    role: AppText.Small
                    text: Texts.get("beauty_film_count", {
                        count: group.modelData.films.length
                    })
                }
                Icon {
                    name: group.expanded ? "chevron-up" : "chevron-down"
                    color: Theme.textSecondary
                }
            }
        }
        Grid {
            id: grid

            x: 8
            width: parent.width - 16
            columns: group.width >= 300 ? 3 : 2
            spacing: 8
            bottomPadding: group.expanded ? 10 : 0

            Repeater {
                model: group.expanded ? group.modelData.films : []

                delegate: FilmTile {
                    required property var modelData

                    width: Math.floor((grid.width - (grid.columns - 1) * grid.spacing) / grid.columns)
                    height: width / 0.68
                    film: modelData
                    selected: film.id === group.chosen
                    onClicked: group.picked(film.id)
                }
            }
        }
    }
}
