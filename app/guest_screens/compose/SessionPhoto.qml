import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// One of the session's photos, small.
T.AbstractButton {
    id: photo

    required property int index
    required property var modelData
    required property bool labelled
    required property bool styled

    signal tapped
    signal aiEffect

    objectName: "photo" + index
    onClicked: tapped()

    background: Rectangle {
        radius: Theme.radius
        color: photo.down ? Theme.brandTint : Theme.surface
        border.color: Theme.outline
    }
    contentItem: Item {
        PictureView {
            id: picture

            x: 6
            y: 6
            width: photo.labelled ? 1.4 * height : height
            height: parent.height - 12
            fills: true
            picture: photo.modelData

            Rectangle {
                visible: !photo.labelled
                width: 24
                height: 24
                color: Theme.guestBar

                AppText {
                    anchors.centerIn: parent
                    role: AppText.Label
                    color: Theme.guestText
                    text: photo.index + 1
                }
            }
            Rectangle {
                anchors.right: parent.right
                anchors.bottom: parent.bottom
                visible: !photo.labelled
                width: 24
                height: 24
                color: Theme.guestBar

                Icon {
                    anchors.centerIn: parent
                    name: "camera"
                    size: 16
                    color: Theme.guestText
                }
            }
        }
        T.AbstractButton { // on the strip
            objectName: photo.labelled ? "" : "styleOfPhoto" + photo.index
            anchors.bottom: parent.bottom
            visible: !photo.labelled
            width: 44
            height: 44
            text: Texts.get("compose_ai")
            onClicked: photo.aiEffect()

            Accessible.name: text

            background: Rectangle {
                x: 6
                y: parent.height - height - 6
                width: 28
                height: 28
                radius: 14
                color: photo.styled ? Theme.brand : Theme.guestBar

                Icon {
                    anchors.centerIn: parent
                    name: "auto-fix"
                    size: 18
                    color: Theme.guestText
                }
            }
        }
        Column {
            anchors.verticalCenter: parent.verticalCenter
            x: picture.width + 20
            visible: photo.labelled
            spacing: 4

            Grid {
                columns: photo.height < 96 ? 2 : 1
                columnSpacing: 8
                verticalItemAlignment: Grid.AlignVCenter

                AppText {
                    role: AppText.Section
                    text: Texts.get("compose_slot", {
                        number: photo.index + 1
                    })
                }
                AppText {
                    font.pixelSize: 14
                    color: photo.styled ? Theme.brand : Theme.textSecondary
                    text: Texts.get(photo.styled ? "compose_ai_applied" : "compose_keep_original")
                }
            }
            Row {
                spacing: 6

                Icon {
                    anchors.verticalCenter: parent.verticalCenter
                    name: "camera"
                    size: 18
                    color: Theme.brand
                }
                AppText {
                    font.pixelSize: 16
                    color: Theme.brand
                    text: Texts.get("capture_view_retake")
                }
            }
        }
        AppButton {
            objectName: photo.labelled ? "styleOfPhoto" + photo.index : ""
            implicitHeight: 48
            horizontalPadding: 8
            kind: AppButton.Plain
            anchors.right: parent.right
            anchors.rightMargin: 6
            anchors.verticalCenter: parent.verticalCenter
            visible: photo.labelled
            icon.name: "auto-fix"
            text: Texts.get("compose_ai")
            onClicked: photo.aiEffect()
        }
    }
}
