import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// Behind the start button: the host's own picture, else the carousel, else what the camera sees, else a warm light. A
// picture that can't be read leaves its place to the camera: the carousel was not wished for.
Item {
    id: background

    required property WelcomeModel model
    property real zoom: 1

    readonly property bool hasPicture: picture.status === Image.Ready || picture.status === Image.Loading
    readonly property bool showsPicture: hasPicture || model.showsCarousel
    readonly property bool hasCamera: model.camera.cameraId !== ""

    Rectangle {
        anchors.fill: parent
        gradient: Gradient {
            GradientStop {
                position: 0
                color: "#FFF9F1"
            }
            GradientStop {
                position: 0.55
                color: "#FBEEE2"
            }
            GradientStop {
                position: 1
                color: "#F3DDCF"
            }
        }
    }
    CameraBackdrop {
        anchors.fill: parent
        visible: !background.showsPicture
        camera: background.model.camera
    }
    Loader {
        anchors.fill: parent
        active: background.model.showsCarousel
        sourceComponent: CarouselView {
            carousel: background.model.carousel
        }
    }
    Image {
        id: picture

        anchors.fill: parent
        source: background.model.picture
        sourceSize.width: 2560
        fillMode: Image.PreserveAspectCrop
        autoTransform: true
        asynchronous: true
    }
    Rectangle {
        anchors.fill: parent
        visible: background.showsPicture || background.hasCamera
        gradient: Gradient {
            GradientStop {
                position: 0
                color: "#59000000"
            }
            GradientStop {
                position: background.showsPicture ? 0.5 : 0.15
                color: background.showsPicture ? "#26000000" : "#00000000"
            }
            GradientStop {
                position: 0.55
                color: background.showsPicture ? "#26000000" : "#00000000"
            }
            GradientStop {
                position: 1
                color: background.hasPicture || !background.showsPicture ? "#80000000" : "#73000000"
            }
        }
    }
    Column {
        anchors.horizontalCenter: parent.horizontalCenter
        y: 0.29 * (parent.height - height)
        width: parent.width / background.zoom - 48
        scale: background.zoom
        visible: !background.showsPicture && !background.hasCamera
        spacing: 18

        Rectangle {
            anchors.horizontalCenter: parent.horizontalCenter
            width: 104
            height: 104
            radius: 52
            color: "#FFE7D8"

            Icon {
                anchors.centerIn: parent
                name: "camera"
                size: 48
                color: Theme.brand
            }
        }
        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            role: AppText.Display
            font.pixelSize: 32
            font.weight: Font.Black
            font.letterSpacing: 2
            text: Texts.get("welcome_greeting")
        }
        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            font.pixelSize: 18
            color: Theme.textSecondary
            text: background.model.camera.searching ? Texts.get("welcome_connecting") : Texts.get("welcome_no_camera")
        }
        RescanButton {
            anchors.horizontalCenter: parent.horizontalCenter
            kind: AppButton.Outlined
            camera: background.model.camera
        }
    }
}
