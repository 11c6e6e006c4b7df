import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// One photo, large: to keep it, or to take it again.
Dialog {
    id: dialog

    required property var photos
    property int photo: 0

    signal retake(int photo)
    signal aiEffect(int photo)

    function show(index: int) {
        photo = index;
        open();
    }

    widest: 960
    height: Math.min(room.height - 32, width * 0.8)

    contentItem: ColumnLayout {
        spacing: 20

        RowLayout {
            AppText {
                Layout.fillWidth: true
                role: AppText.Title
                text: Texts.get("compose_photo_number", {
                    number: dialog.photo + 1
                })
            }
            AppButton {
                objectName: "closePhotoButton"
                implicitWidth: 56
                implicitHeight: 56
                kind: AppButton.Plain
                font.pixelSize: 24
                icon.name: "close"
                onClicked: dialog.close()
            }
        }
        PictureView {
            Layout.fillWidth: true
            Layout.fillHeight: true
            picture: dialog.photos[dialog.photo]
        }
        AppButton {
            objectName: "photoStyleButton"
            Layout.fillWidth: true
            implicitHeight: 64
            kind: AppButton.Outlined
            font.pixelSize: 20
            icon.name: "auto-fix"
            text: Texts.get("ai_styles_of_photo", {
                photo: dialog.photo + 1
            })
            onClicked: {
                dialog.close();
                dialog.aiEffect(dialog.photo);
            }
        }
        RowLayout {
            spacing: 16

            AppButton {
                objectName: "keepPhotoButton"
                Layout.fillWidth: true
                Layout.preferredWidth: 1
                implicitHeight: 64
                kind: AppButton.Outlined
                font.pixelSize: 20
                text: Texts.get("compose_keep")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "retakePhotoButton"
                Layout.fillWidth: true
                Layout.preferredWidth: 1
                implicitHeight: 64
                font.pixelSize: 20
                icon.name: "camera"
                text: Texts.get("compose_retake")
                onClicked: {
                    dialog.close();
                    dialog.retake(dialog.photo);
                }
            }
        }
    }
}
