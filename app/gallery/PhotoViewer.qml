import QtQuick
import QtQuick.Templates as T
import Kiosk.PrintScreens
import Kiosk.Ui
import Kiosk.Gallery

// Photos as large as the screen, one beside the other, and copies of the one that is shown.
T.Popup {
    id: viewer

    required property PhotoViewerModel model

    parent: T.Overlay.overlay
    width: parent ? parent.width : 0
    height: parent ? parent.height : 0
    modal: true
    focus: true
    padding: 0

    T.Overlay.modal: Item {
        objectName: "veil" // as a dialog's: notices leave its buttons free
    }
    background: Rectangle {
        color: Theme.guestPage
    }
    contentItem: FocusScope {
        focus: true
        Keys.onLeftPressed: photos.decrementCurrentIndex()
        Keys.onRightPressed: photos.incrementCurrentIndex()

        ListView {
            id: photos

            property bool settled: false // a view that gets another width would end between two photos

            objectName: "viewedPhotos"
            anchors.fill: parent
            orientation: ListView.Horizontal
            snapMode: ListView.SnapOneItem
            highlightRangeMode: ListView.StrictlyEnforceRange
            highlightMoveDuration: 250
            cacheBuffer: width // the neighbours are ready
            boundsBehavior: Flickable.StopAtBounds
            model: viewer.model
            onWidthChanged: settle()
            Component.onCompleted: settle()
            onCurrentIndexChanged: if (settled)
                viewer.model.current = currentIndex

            Connections {
                target: viewer.model

                function onCurrentChanged() {
                    photos.currentIndex = viewer.model.current;
                }
            }

            function settle() {
                if (width <= 0)
                    return;
                settled = false;
                highlightMoveDuration = 0;
                currentIndex = viewer.model.current;
                positionViewAtIndex(currentIndex, ListView.SnapPosition);
                highlightMoveDuration = 250;
                settled = currentIndex === viewer.model.current;
            }
            delegate: Item {
                id: page

                required property url photo
                required property url thumbnail
                required property string title

                width: Math.max(1, photos.width)
                height: photos.height

                component Picture: Image {
                    x: 24
                    y: 72
                    width: page.width - 48
                    height: page.height - 72 - 88
                    asynchronous: true
                    fillMode: Image.PreserveAspectFit
                }

                Picture {
                    visible: whole.status !== Image.Ready
                    source: page.thumbnail
                    sourceSize.width: 300
                    sourceSize.height: 300
                }
                Picture {
                    id: whole

                    objectName: status === Image.Ready ? "wholePhoto-" + page.title : ""
                    source: page.photo
                    sourceSize.width: Math.min(2400, width * Screen.devicePixelRatio)
                    sourceSize.height: Math.min(2400, height * Screen.devicePixelRatio)
                }
                Column {
                    anchors.centerIn: parent
                    visible: whole.status === Image.Error
                    spacing: 12

                    Icon {
                        anchors.horizontalCenter: parent.horizontalCenter
                        name: "image-broken-variant"
                        size: 56
                        color: Theme.guestHint
                    }
                    AppText {
                        text: page.title
                        color: Theme.guestText
                    }
                }
            }
        }
        ViewerButton {
            objectName: "closeViewer"
            x: 24
            y: 12
            icon.name: "close"
            text: Texts.get("action_close")
            onClicked: viewer.close()
        }
        AppButton {
            objectName: "viewerCode"
            anchors.right: parent.right
            anchors.rightMargin: 24
            y: 10
            implicitHeight: 52
            kind: AppButton.Outlined
            font.pixelSize: 16
            icon.name: "qrcode"
            text: Texts.get("gallery_code")
            onClicked: viewer.model.askForCode()
        }
        Rectangle {
            anchors.horizontalCenter: parent.horizontalCenter
            anchors.verticalCenter: copiesBar.verticalCenter
            width: place.implicitWidth + 28
            height: 32
            radius: 16
            color: Theme.guestBar

            AppText {
                id: place

                objectName: "viewerPlace"
                anchors.centerIn: parent
                role: AppText.Label
                text: (photos.currentIndex + 1) + " / " + viewer.model.count
                color: Theme.guestText
            }
        }
        AppButton {
            objectName: "viewerStyle"
            anchors.right: copiesBar.left
            anchors.rightMargin: 16
            anchors.verticalCenter: copiesBar.verticalCenter
            visible: viewer.model.styleable
            implicitHeight: 52
            kind: AppButton.Outlined
            icon.name: "auto-fix"
            text: Texts.get("compose_ai")
            onClicked: viewer.model.style()
        }
        PrintCopiesBar {
            id: copiesBar

            anchors.right: parent.right
            anchors.rightMargin: 24
            anchors.bottom: parent.bottom
            anchors.bottomMargin: 16
            model: viewer.model
        }
        PrinterPicker {
            model: viewer.model.printerPicker
        }
    }
}
