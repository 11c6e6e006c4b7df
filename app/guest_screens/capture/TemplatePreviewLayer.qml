import QtQuick
import Kiosk.Cameras
import Kiosk.GuestScreens
import Kiosk.Templates
import Kiosk.Ui

// The template as it will print, with the photos that are kept and the live picture where the next ones come.
Item {
    id: page

    required property CaptureScreenModel model

    readonly property CaptureTools tools: model.tools

    TemplatePicture {
        id: picture

        anchors.fill: parent
        preview: page.tools.preview
        radius: 0
    }
    Repeater {
        model: page.visible ? page.tools.places : []

        Rectangle {
            id: slot

            required property var modelData // a SlotPlace
            readonly property int shot: modelData.shot
            readonly property var photo: page.model.photos[shot - 1]
            readonly property bool filled: photo?.kept ?? false
            readonly property bool current: !page.model.shooting && shot === page.model.shot
            readonly property rect canvas: picture.canvasRect

            objectName: "templateSlot" + shot
            x: canvas.x + modelData.place.x * canvas.width
            y: canvas.y + modelData.place.y * canvas.height
            width: modelData.place.width * canvas.width
            height: modelData.place.height * canvas.height
            rotation: modelData.rotation
            radius: 4
            color: filled ? "black" : "#0A000000"
            border.width: current ? 3 : 2.5
            border.color: current ? Theme.brand : "#D9FFFFFF"

            PictureView {
                anchors.fill: parent
                anchors.margins: 3
                visible: slot.filled
                fills: true
                picture: slot.filled ? slot.photo.picture : undefined
            }
            LiveCameraView {
                anchors.fill: parent
                anchors.margins: 3
                visible: !slot.filled && page.model.cameraId !== ""
                cameras: page.model.cameras
                cameraId: page.model.cameraId
                mirrored: page.model.mirrored
                frozen: page.model.shooting
                filtered: true
            }
            Icon {
                anchors.centerIn: parent
                visible: !slot.filled && (page.model.cameraId === "" || !slot.current)
                name: page.model.cameraId === "" ? "video-off" : "camera"
                size: 34
                color: "#59FFFFFF"
            }
            Rectangle {
                x: 6
                y: 6
                width: badge.width + 16
                height: badge.height + 6
                radius: 12
                color: "#A6000000"
                border.color: slot.filled ? Theme.success : "#66FFFFFF"

                Row {
                    id: badge

                    anchors.centerIn: parent
                    spacing: 4

                    Icon {
                        anchors.verticalCenter: parent.verticalCenter
                        visible: slot.filled
                        name: "check"
                        size: 14
                        color: Theme.successTint
                    }
                    AppText {
                        anchors.verticalCenter: parent.verticalCenter
                        role: AppText.Label
                        text: slot.shot
                        color: Theme.guestText
                    }
                }
            }
        }
    }
}
