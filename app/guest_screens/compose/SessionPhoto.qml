import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// One of the session's photos, small.
T.AbstractButton {
    id: photo

    required property int index
    required property var modelData
    required property bool labelled

    signal tapped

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
        }
        Column {
            anchors.verticalCenter: parent.verticalCenter
            x: picture.width + 20
            visible: photo.labelled
            spacing: 4

            AppText {
                role: AppText.Section
                text: Texts.get("compose_slot", {
                    number: photo.index + 1
                })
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
    }
}
