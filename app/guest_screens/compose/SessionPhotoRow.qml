import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// One of the session's photos in the list beside the print.
T.AbstractButton {
    id: row

    required property int index
    required property var modelData
    property bool styled: false

    signal aiEffect

    objectName: "photo" + index

    background: Rectangle {
        radius: Theme.radius
        color: row.down ? Theme.brandTint : Theme.surface
        border.color: Theme.outline
    }
    contentItem: Item {
        PictureView {
            id: picture

            x: 6
            y: 6
            width: 1.4 * height
            height: parent.height - 12
            fills: true
            picture: row.modelData
        }
        Column {
            anchors.left: picture.right
            anchors.leftMargin: 14
            anchors.verticalCenter: parent.verticalCenter
            spacing: 2

            AppText {
                role: AppText.Section
                text: Texts.get("compose_slot", {
                    number: row.index + 1
                })
            }
            AppText {
                font.pixelSize: 14
                color: row.styled ? Theme.brand : Theme.textSecondary
                text: Texts.get(row.styled ? "compose_ai_applied" : "compose_keep_original")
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
            objectName: "styleOfPhoto" + row.index
            anchors.right: parent.right
            anchors.rightMargin: 6
            anchors.verticalCenter: parent.verticalCenter
            implicitHeight: 48
            horizontalPadding: 8
            kind: AppButton.Plain
            icon.name: "auto-fix"
            text: Texts.get("compose_ai")
            onClicked: row.aiEffect()
        }
    }
}
