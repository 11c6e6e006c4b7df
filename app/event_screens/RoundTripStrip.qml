import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// The way of a photo to the retouching program and back.
Rectangle {
    Layout.fillWidth: true
    implicitHeight: Math.max(44, steps.height + 16)
    radius: Theme.radius
    color: Theme.surface
    border.color: Theme.outline

    Flow {
        id: steps

        anchors.verticalCenter: parent.verticalCenter
        x: 10
        width: parent.width - x - 44
        spacing: 6

        Repeater {
            model: ["receive", "export", "return", "print"]

            delegate: Row {
                id: step

                required property string modelData
                required property int index

                spacing: 5

                Icon {
                    anchors.verticalCenter: parent.verticalCenter
                    visible: step.index > 0
                    name: "arrow-right"
                    size: 12
                    color: Theme.textMuted
                }
                Rectangle {
                    anchors.verticalCenter: parent.verticalCenter
                    width: 16
                    height: 16
                    radius: 8
                    color: Theme.brandTint

                    AppText {
                        anchors.centerIn: parent
                        role: AppText.Caption
                        font.pixelSize: 10
                        color: Theme.brand
                        text: step.index + 1
                    }
                }
                Remark {
                    anchors.verticalCenter: parent.verticalCenter
                    wrapMode: Text.NoWrap
                    text: Texts.get("photographer_step_" + step.modelData)
                }
            }
        }
    }
    IconButton {
        id: info

        anchors.right: parent.right
        anchors.verticalCenter: parent.verticalCenter
        icon.name: "information-outline"
        text: Texts.get("photographer_step_hint")

        Hint { // a finger doesn't hover
            delay: 0
            visible: info.down
            text: info.text
        }
    }
}
