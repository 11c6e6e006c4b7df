import QtQuick
import QtQuick.Templates as T

// One choice of a few, side by side. `options` are the stored values; `labels` their texts, where these differ.
Item {
    id: selector

    property var options: []
    property var labels: ({})
    property var value
    property bool filled: false // the chosen one has our colour
    property real optionWidth: 0 // at least, where a choice changes the labels: nothing moves under a finger

    signal chosen(var option)

    implicitWidth: row.implicitWidth + 4
    implicitHeight: 44
    opacity: enabled ? 1 : 0.5

    Rectangle {
        anchors.verticalCenter: parent.verticalCenter
        width: parent.width
        height: 38
        radius: Theme.radius
        color: Theme.track
    }
    Row {
        id: row

        anchors.horizontalCenter: parent.horizontalCenter

        Repeater {
            model: selector.options

            delegate: T.AbstractButton {
                id: segment

                required property var modelData
                readonly property bool selected: modelData === selector.value
                readonly property bool once: true // two quick taps are one

                objectName: selector.objectName + "-" + modelData
                implicitWidth: Math.max(selector.optionWidth, implicitContentWidth + 24)
                implicitHeight: selector.height
                topInset: 5
                bottomInset: 5
                text: selector.labels[modelData] ?? modelData
                onClicked: selector.chosen(modelData)

                Accessible.role: Accessible.RadioButton
                Accessible.checked: selected

                contentItem: Text {
                    text: segment.text
                    textFormat: Text.PlainText
                    font.pixelSize: 12
                    font.bold: true
                    color: !segment.selected ? Theme.textSecondary : selector.filled ? Theme.brandText : Theme.brand
                    horizontalAlignment: Text.AlignHCenter
                    verticalAlignment: Text.AlignVCenter
                }
                background: Rectangle {
                    radius: 6
                    color: segment.selected && selector.filled ? Theme.brand : segment.selected || segment.down ? Theme.surface : "transparent"
                    border.width: segment.visualFocus ? 2 : 0
                    border.color: Theme.brandDark

                    Behavior on color {
                        ColorAnimation {
                            duration: 180
                            easing.type: Easing.OutQuad
                        }
                    }
                }
            }
        }
    }
}
