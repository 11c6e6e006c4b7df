import QtQuick
import QtQuick.Layouts

// One of several choices on a dark page; `option` is {id, name, detail}.
Rectangle {
    id: row

    required property var option
    property bool selected: false

    signal tapped

    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitWidth: 320
    implicitHeight: 64
    radius: Theme.cardRadius
    color: selected ? Qt.rgba(Theme.gold.r, Theme.gold.g, Theme.gold.b, 0.14) : "#33342F"
    border.width: selected ? 1 : 0
    border.color: Theme.gold

    TapHandler {
        onTapped: row.tapped()
    }
    RowLayout {
        anchors.fill: parent
        anchors.margins: 14
        spacing: 12

        Icon {
            name: row.selected ? "radiobox-marked" : "radiobox-blank"
            color: row.selected ? Theme.gold : "#80FFFFFF"
        }
        ColumnLayout {
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: row.option.name
                color: "white"
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: row.option.detail + " · " + row.option.id
                color: "#99FFFFFF"
                elide: Text.ElideRight
            }
        }
        Icon {
            visible: row.selected
            name: "check-circle"
            color: Theme.gold
        }
    }
}
