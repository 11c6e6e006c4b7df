import QtQuick
import QtQuick.Templates as T

// The operator's most used pages on a standing screen.
Rectangle {
    id: bar

    required property string route

    signal navigate(string route)
    signal openMenu

    readonly property var entries: [
        ["/dashboard", "view-dashboard", "nav_dashboard"],
        ["/events", "calendar-text", "nav_events"],
        ["/gallery", "image-multiple", "nav_gallery"],
        ["/print-queue", "printer", "nav_print"],
        ["", "apps", "nav_all"]
    ]

    implicitHeight: 64
    color: Theme.surface

    Row {
        anchors.fill: parent

        Repeater {
            model: bar.entries
            delegate: T.AbstractButton {
                id: entry

                required property var modelData
                readonly property color ink: modelData[0] === bar.route ? Theme.brand : Theme.textSecondary

                objectName: "bottom" + modelData[0]
                width: bar.width / bar.entries.length
                height: bar.height
                onClicked: modelData[0] ? bar.navigate(modelData[0]) : bar.openMenu()

                background: Rectangle {
                    anchors.fill: parent
                    anchors.margins: 4
                    radius: Theme.radius
                    color: entry.modelData[0] === bar.route ? Theme.brandTint : "transparent"
                }
                contentItem: Item {
                    Column {
                        anchors.centerIn: parent
                        spacing: 2

                        Icon {
                            anchors.horizontalCenter: parent.horizontalCenter
                            name: entry.modelData[1]
                            color: entry.ink
                        }
                        Text {
                            text: Texts.get(entry.modelData[2])
                            textFormat: Text.PlainText
                            font.pixelSize: 12
                            color: entry.ink
                        }
                    }
                }
            }
        }
    }
    Line {
        width: parent.width
    }
}
