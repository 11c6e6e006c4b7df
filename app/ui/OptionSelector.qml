import QtQuick

// One choice of a few, side by side. `options` are the stored values; `labels` their texts, where these differ.
Rectangle {
    id: selector

    property var options: []
    property var labels: ({})
    property string value

    signal chosen(string option)

    implicitWidth: row.implicitWidth + 4
    implicitHeight: row.implicitHeight + 4
    radius: Theme.radius
    color: Theme.track
    opacity: enabled ? 1 : 0.5

    Row {
        id: row

        anchors.centerIn: parent

        Repeater {
            model: selector.options

            delegate: Rectangle {
                id: segment

                required property string modelData
                readonly property bool selected: modelData === selector.value

                objectName: selector.objectName + "-" + modelData
                width: label.implicitWidth + 24
                height: Math.max(34, label.implicitHeight + 12)
                radius: 6
                color: selected ? Theme.surface : "transparent"

                Behavior on color {
                    ColorAnimation {
                        duration: 180
                        easing.type: Easing.OutQuad
                    }
                }

                Text {
                    id: label

                    anchors.centerIn: parent
                    text: selector.labels[segment.modelData] ?? segment.modelData
                    textFormat: Text.PlainText
                    font.pixelSize: 12
                    font.bold: true
                    color: segment.selected ? Theme.brand : Theme.textSecondary
                }
                TapHandler {
                    onTapped: selector.chosen(segment.modelData)
                }
            }
        }
    }
}
