import QtQuick
import Kiosk.CameraControl
import Kiosk.Ui

// Shows in the test shot what was measured. A tap chooses something else.
CalibrationDialog {
    id: dialog

    widest: 520 + 2 * padding
    title: Texts.get(calibration.options.greyCard ? "metering_title_card" : "metering_title")
    proceedLabel: Texts.get("metering_keep")
    canProceed: !calibration.needsRegion
    onProceed: calibration.keepRegions()

    AppText {
        width: parent.width
        role: AppText.Label
        text: dialog.calibration.meteringNote
        wrapMode: Text.Wrap
    }
    Item {
        width: parent.width
        height: Math.min(width / dialog.calibration.photoAspect, dialog.room.height - 330)

        PictureView {
            id: photo

            objectName: "scene-metering-image"
            anchors.fill: parent
            picture: dialog.calibration.photo

            TapHandler {
                onTapped: point => {
                    const place = photo.pictureRect;
                    const x = (point.position.x - place.x) / place.width;
                    const y = (point.position.y - place.y) / place.height;
                    if (x >= 0 && x <= 1 && y >= 0 && y <= 1)
                        dialog.calibration.pick(x, y);
                }
            }
            Repeater {
                model: dialog.calibration.regions

                Rectangle {
                    required property rect modelData

                    x: photo.pictureRect.x + modelData.x * photo.pictureRect.width
                    y: photo.pictureRect.y + modelData.y * photo.pictureRect.height
                    width: modelData.width * photo.pictureRect.width
                    height: modelData.height * photo.pictureRect.height
                    color: "transparent"
                    border.width: 2
                    border.color: "#FFC107"
                }
            }
        }
    }
    AppText {
        width: parent.width
        role: AppText.Secondary
        text: Texts.get(dialog.calibration.options.greyCard ? "metering_hint_card" : "metering_hint")
        wrapMode: Text.Wrap
    }
    NoteBox {
        width: parent.width
        visible: dialog.calibration.lightIsUneven
        icon: "alert-circle-outline"
        text: Texts.get("metering_uneven")
    }
}
