import QtQuick
import Kiosk.Ui

// Two strips of photos as they come out of the printer.
Item {
    id: strips

    implicitWidth: 190
    implicitHeight: 180

    component Strip: Rectangle {
        id: strip

        required property var tones

        width: 66
        height: 184
        radius: 3
        color: Theme.surface
        antialiasing: true

        Column {
            x: 6
            y: 6
            spacing: 5

            Repeater {
                model: strip.tones
                delegate: Rectangle {
                    id: photo

                    required property color modelData

                    width: 54
                    height: 46
                    radius: 2
                    clip: true
                    color: modelData

                    Icon {
                        anchors.horizontalCenter: parent.horizontalCenter
                        anchors.bottom: parent.bottom
                        anchors.bottomMargin: -6
                        name: "account-multiple"
                        size: 42
                        color: Qt.lighter(photo.modelData, 1.45)
                    }
                }
            }
        }
        Rectangle {
            anchors.horizontalCenter: parent.horizontalCenter
            y: 166
            width: 30
            height: 4
            radius: 2
            color: Theme.outline
        }
    }

    Strip {
        x: 22
        y: -2
        rotation: -9
        tones: [Theme.brand, Theme.gold, Theme.success]
    }
    Strip {
        x: 104
        y: 6
        rotation: 6
        tones: [Theme.gold, Theme.success, Theme.brand]
    }
}
