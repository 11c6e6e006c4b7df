import QtQuick

// The tabs of a page; `current` is the chosen one's place.
Item {
    id: strip

    property var tabs: []
    property int current: 0

    signal chosen(int index)

    implicitWidth: row.implicitWidth
    implicitHeight: 44

    Rectangle {
        anchors.bottom: parent.bottom
        width: parent.width
        height: 1
        color: Theme.outline
    }
    Row {
        id: row

        spacing: 24

        Repeater {
            model: strip.tabs

            delegate: Item {
                id: tab

                required property string modelData
                required property int index
                readonly property bool selected: index === strip.current

                objectName: strip.objectName + "-" + index
                width: label.implicitWidth
                height: strip.height

                Text {
                    id: label

                    anchors.centerIn: parent
                    text: tab.modelData
                    textFormat: Text.PlainText
                    font.pixelSize: tab.selected ? 14 : 13
                    font.weight: tab.selected ? Font.Medium : Font.Normal
                    color: tab.selected ? Theme.brand : Theme.textSecondary
                }
                Rectangle {
                    anchors.bottom: parent.bottom
                    visible: tab.selected
                    width: parent.width
                    height: 2
                    color: Theme.brand
                }
                TapHandler {
                    onTapped: strip.chosen(tab.index)
                }
            }
        }
    }
}
