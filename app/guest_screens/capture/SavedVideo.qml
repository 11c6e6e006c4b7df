import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// The video that has just been saved, and the way to take it along.
Rectangle {
    id: panel

    required property CaptureTools tools

    readonly property RecordingModel recording: tools.recording

    signal leave
    signal done

    component Pill: CaptureBarButton {
        id: pill

        property color ground

        y: 16
        background: Rectangle {
            radius: height / 2
            color: pill.down ? Qt.darker(pill.ground, 1.15) : pill.ground
            border.color: "#66FFFFFF"
        }
    }
    component Choice: AppButton {
        id: choice

        property color glow: Theme.success // above its colour

        implicitWidth: 240
        implicitHeight: 64
        font.pixelSize: 18
        background: Rectangle {
            radius: Theme.radius
            opacity: choice.down ? 0.8 : 1
            border.width: choice.visualFocus ? 2 : 0
            border.color: Theme.guestText
            gradient: Gradient {
                GradientStop {
                    position: 0
                    color: choice.glow
                }
                GradientStop {
                    position: 1
                    color: Theme.success
                }
            }
        }
    }

    color: "#F5121212"

    MouseArea { // nothing below it can be touched
        anchors.fill: parent
    }
    Pill {
        objectName: "savedVideoLeave"
        x: 16
        ground: "#E6B44738"
        icon.name: "close"
        text: Texts.get("capture_exit_shooting")
        onClicked: panel.leave()
    }
    Pill {
        objectName: "savedVideoAlbum"
        x: parent.width - width - 16
        visible: panel.tools.hasCode
        ground: "#F235765C"
        icon.name: "qrcode"
        text: Texts.get("capture_album_code")
        onClicked: panel.tools.showCode()
    }
    Column {
        anchors.centerIn: parent
        width: Math.min(600, parent.width - 40)
        spacing: 16

        Icon {
            anchors.horizontalCenter: parent.horizontalCenter
            name: "check-circle"
            size: 56
            color: "#4CAF50"
        }
        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            role: AppText.Title
            text: Texts.get("capture_video_saved")
            color: Theme.guestText
        }
        Rectangle {
            anchors.horizontalCenter: parent.horizontalCenter
            width: Math.min(420, parent.width)
            height: 236
            visible: cover.pictureRect.width > 0
            radius: 18
            color: Theme.guestSurface
            border.color: "#3DFFFFFF"

            PictureView {
                id: cover

                anchors.fill: parent
                anchors.margins: 6
                picture: panel.recording.savedCover
                fills: true
            }
            Rectangle {
                x: 14
                y: 14
                width: badge.width + 20
                height: badge.height + 10
                radius: height / 2
                color: "#A6000000"

                Row {
                    id: badge

                    anchors.centerIn: parent
                    spacing: 6

                    Icon {
                        anchors.verticalCenter: parent.verticalCenter
                        name: "video"
                        size: 16
                        color: Theme.guestText
                    }
                    AppText {
                        role: AppText.Label
                        text: Texts.get("capture_video_mode")
                        color: Theme.guestText
                    }
                }
            }
        }
        AppText {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            role: AppText.Small
            text: panel.recording.savedPath
            color: Theme.guestHint
            wrapMode: Text.WrapAnywhere
            maximumLineCount: 4
            elide: Text.ElideRight
        }
        AppText {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            role: AppText.Section
            text: Texts.get("capture_video_scan_hint")
            color: Theme.guestText
            wrapMode: Text.Wrap
        }
        Row {
            anchors.horizontalCenter: parent.horizontalCenter
            spacing: 14

            Choice {
                objectName: "savedVideoCode"
                icon.name: "qrcode"
                text: Texts.get("capture_video_scan")
                onClicked: panel.tools.showVideoCode()
            }
            Choice {
                objectName: "savedVideoDone"
                glow: "#4CAF50"
                icon.name: "check"
                text: Texts.get("capture_video_done")
                onClicked: panel.done()
            }
        }
    }
}
