import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// The carousel's present picture, and how the next one takes its place.
Rectangle {
    id: view

    required property var carousel // the ScreensaverService
    property bool fills: true

    property var front: first
    property var behind: second

    enum Transition { Fade, SlideLeft, SlideRight, KenBurns }

    component Slide: Item {
        id: slide

        property string key
        property real arrival: 1 // from 0 to 1
        property bool isBroken: false
        property alias picture: picture.picture

        readonly property int way: slides.transition

        width: view.width
        height: view.height
        z: view.front === slide ? 1 : 0
        x: way === CarouselView.SlideLeft ? (1 - arrival) * width : way === CarouselView.SlideRight ? (arrival - 1) * width : 0
        opacity: way === CarouselView.Fade || way === CarouselView.KenBurns ? arrival : 1
        scale: way === CarouselView.KenBurns ? 1.04 - 0.04 * arrival : 1

        Rectangle {
            anchors.fill: parent
            visible: slide.isBroken
            color: "#EEEEEA"

            Icon {
                anchors.centerIn: parent
                name: "image-broken"
                size: 48
                color: Theme.textMuted
            }
        }
        PictureView {
            id: picture

            anchors.fill: parent
            visible: !slide.isBroken
            fills: view.fills
        }
    }
    component Badge: Rectangle {
        radius: 8
        color: "#99000000"
    }

    color: "#FBF7F1"
    clip: true

    CarouselSlides {
        id: slides

        anchors.fill: parent
        carousel: view.carousel
        fills: view.fills
        onSlideChanged: {
            const isNew = slide !== view.front.key;
            if (isNew)
                [view.front, view.behind] = [view.behind, view.front];
            view.front.key = slide;
            view.front.isBroken = isBroken;
            view.front.picture = picture;
            if (isNew && view.behind.key !== "")
                change.restart();
            if (isNew)
                view.behind.arrival = 1; // a quick tap may have stopped it on its way
        }
    }
    Slide {
        id: first
    }
    Slide {
        id: second
    }
    NumberAnimation {
        id: change

        target: view.front
        property: "arrival"
        from: 0
        to: 1
        duration: 650
        easing.type: Easing.OutCubic
        onFinished: view.behind.picture = undefined
    }
    Badge {
        anchors.right: parent.right
        anchors.top: parent.top
        anchors.margins: 16
        z: 2
        visible: slides.showsClock && view.front.key !== ""
        width: time.implicitWidth + 20
        height: time.implicitHeight + 14

        AppText {
            id: time

            property date now: new Date()

            anchors.centerIn: parent
            font.pixelSize: 16
            font.weight: Font.Medium
            color: Theme.guestText
            text: Qt.formatTime(now, "HH:mm")
        }
        Timer {
            interval: 30000
            repeat: true
            running: time.visible
            triggeredOnStart: true
            onTriggered: time.now = new Date()
        }
    }
    Badge {
        anchors.left: parent.left
        anchors.bottom: parent.bottom
        anchors.margins: 16
        z: 2
        visible: slides.showsBrand && view.front.key !== ""
        width: brand.width + 20
        height: 38

        Row {
            id: brand

            anchors.centerIn: parent
            spacing: 8

            Rectangle {
                width: 24
                height: 24
                radius: 7
                color: Theme.brand

                AppText {
                    anchors.centerIn: parent
                    font.pixelSize: 13
                    font.weight: Font.DemiBold
                    color: Theme.brandText
                    text: "晴"
                }
            }
            AppText {
                anchors.verticalCenter: parent.verticalCenter
                font.pixelSize: 13
                color: Theme.guestText
                text: Texts.get("brand_name")
            }
        }
    }
}
