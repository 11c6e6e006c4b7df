import QtQuick
import QtQuick.Templates as T

// The tabs of a page; `current` is the chosen one's place.
Item {
    id: strip

    property var tabs: []
    property var icons: [] // beside the words, if there are any
    property int current: 0
    property int gap: 24 // between the words

    signal chosen(int index)

    implicitWidth: row.implicitWidth
    implicitHeight: 44

    Line {
        anchors.bottom: parent.bottom
        width: parent.width
    }
    Row {
        id: row

        x: -strip.gap / 2 // the first word begins at the strip's edge

        Repeater {
            model: strip.tabs

            delegate: T.AbstractButton {
                id: tab

                required property string modelData
                required property int index
                readonly property bool selected: index === strip.current

                objectName: strip.objectName + "-" + index
                implicitWidth: implicitContentWidth + strip.gap
                implicitHeight: strip.height
                horizontalPadding: strip.gap / 2
                text: modelData
                onClicked: strip.chosen(index)

                Accessible.role: Accessible.PageTab
                Accessible.checked: selected

                contentItem: Text {
                    leftPadding: icon.visible ? 24 : 0
                    text: tab.text
                    textFormat: Text.PlainText
                    font.pixelSize: 14 // one size and weight: no tab moves when another is chosen
                    font.weight: Font.Medium
                    color: tab.selected || tab.down ? Theme.brand : Theme.textSecondary
                    horizontalAlignment: Text.AlignHCenter
                    verticalAlignment: Text.AlignVCenter

                    Icon {
                        id: icon

                        anchors.verticalCenter: parent.verticalCenter
                        visible: name !== ""
                        name: strip.icons[tab.index] ?? ""
                        size: 18
                        color: parent.color
                    }
                }
                background: Rectangle {
                    radius: Theme.radius
                    color: "transparent"
                    border.width: tab.visualFocus ? 2 : 0
                    border.color: Theme.brandDark

                    Rectangle {
                        x: strip.gap / 2
                        anchors.bottom: parent.bottom
                        visible: tab.selected
                        width: parent.width - strip.gap
                        height: 2
                        color: Theme.brand
                    }
                }
            }
        }
    }
}
