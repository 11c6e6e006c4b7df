import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// The reviewed photo, and the button that shows it without retouch.
Rectangle {
    id: card

    required property ShotReviewModel review

    readonly property string label: {
        if (!review.decidable)
            return Texts.get("capture_receiving");
        if (!review.retouched)
            return "";
        return review.comparing ? Texts.get("capture_original") : Texts.get("capture_beauty_result");
    }

    radius: Theme.cardRadius
    color: "#E6EBE1"

    ColorMatrixBox {
        anchors.fill: parent
        anchors.margins: 8
        colors: card.review.look ?? null

        PictureView {
            objectName: "reviewPicture"
            anchors.fill: parent
            picture: card.review.picture
            onShown: card.review.pictureShown()
        }
    }
    Rectangle {
        x: 18
        y: 18
        visible: card.label !== ""
        width: tag.implicitWidth + 24
        height: tag.implicitHeight + 14
        radius: 6
        color: "#F0FFFFFF"

        AppText {
            id: tag

            anchors.centerIn: parent
            role: AppText.Label
            text: card.label
        }
    }
    AppButton {
        property bool held: false

        objectName: "compareButton"
        x: 18
        y: parent.height - height - 18
        visible: card.review.decidable && card.review.retouched
        implicitHeight: 52
        font.pixelSize: 16
        kind: AppButton.Outlined
        icon.name: "compare"
        text: card.review.comparing ? Texts.get("capture_view_original") : Texts.get("capture_compare")
        onClicked: card.review.comparing = !card.review.comparing
        onPressAndHold: held = true
        onPressedChanged: held = held && pressed
        onHeldChanged: card.review.comparing = held
    }
}
