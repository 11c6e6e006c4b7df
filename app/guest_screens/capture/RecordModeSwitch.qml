import QtQuick
import QtQuick.Templates as T
import Kiosk.GuestScreens
import Kiosk.Ui

// Photos or a video.
Rectangle {
    id: control

    required property RecordingModel recording

    component Segment: T.AbstractButton {
        id: segment

        required property bool video
        readonly property bool selected: control.recording.chosen === video
        readonly property color ink: selected ? Theme.brandText : !video || control.recording.available ? Theme.text : Theme.textMuted

        width: control.width / 2
        height: control.height
        onClicked: control.recording.choose(video)

        Accessible.role: Accessible.RadioButton
        Accessible.checked: selected

        contentItem: Item {
            Row {
                anchors.centerIn: parent
                spacing: 6

                Icon {
                    anchors.verticalCenter: parent.verticalCenter
                    name: segment.icon.name
                    color: segment.ink
                }
                AppText {
                    anchors.verticalCenter: parent.verticalCenter
                    role: AppText.Strong
                    text: segment.text
                    color: segment.ink
                }
            }
        }
        background: Item {
            Rectangle {
                anchors.fill: parent
                anchors.margins: 4
                radius: height / 2
                color: segment.selected ? Theme.brand : "transparent"

                Behavior on color {
                    ColorAnimation {
                        duration: 180
                    }
                }
            }
        }
    }

    implicitWidth: 200
    implicitHeight: 48
    radius: height / 2
    color: Theme.surface
    border.color: Theme.outline

    Row {
        Segment {
            objectName: "photoMode"
            video: false
            icon.name: "camera"
            text: Texts.get("capture_photo_mode")
        }
        Segment {
            objectName: "videoMode"
            video: true
            icon.name: "video"
            text: Texts.get("capture_video_mode")
        }
    }
}
