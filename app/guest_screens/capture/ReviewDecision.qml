import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// Keep the photo, or take it again.
Rectangle {
    id: card

    required property ShotReviewModel review
    required property bool compact
    property string animation // the maker's

    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    Flickable {
        id: view

        anchors.fill: parent
        anchors.margins: card.compact ? 20 : 24
        contentHeight: column.height
        interactive: contentHeight > height
        clip: true

        Column {
            id: column

            y: Math.max(0, (view.height - height) / 2)
            width: parent.width

            Row {
                anchors.horizontalCenter: parent.horizontalCenter

                CaptureAnimation {
                    source: card.animation
                    size: 40
                }
                AppText {
                    id: question

                    anchors.verticalCenter: parent.verticalCenter
                    width: Math.min(implicitWidth, column.width - (card.animation === "" ? 0 : 40))
                    role: AppText.Title
                    text: Texts.get("capture_review_title")
                    fontSizeMode: Text.HorizontalFit
                    minimumPixelSize: 18
                }
                Item { // keeps the question in the middle, if there is room
                    width: Math.max(0, Math.min(40, column.width - 40 - question.width))
                    height: 1
                    visible: card.animation !== ""
                }
            }
            AppText {
                anchors.horizontalCenter: parent.horizontalCenter
                topPadding: 12
                role: AppText.Section
                color: Theme.brand
                text: Texts.get("capture_shot_progress", {
                    shot: card.review.shot,
                    total: card.review.total
                })
            }
            AppText {
                width: parent.width
                topPadding: 12
                bottomPadding: 26
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
                font.pixelSize: width < 400 ? 16 : 20 // in one line
                text: card.review.decidable ? Texts.get("capture_review_hint") : Texts.get("capture_wait_photo")
            }
            AppButton {
                objectName: "keepButton"
                anchors.horizontalCenter: parent.horizontalCenter
                width: Math.max(260, implicitWidth)
                implicitHeight: card.compact ? 84 : 96
                font.pixelSize: card.compact ? 18 : 20
                font.weight: Font.Bold
                enabled: card.review.decidable
                icon.name: "check-circle-outline"
                text: card.review.last ? Texts.get("capture_view_result") : Texts.get("capture_continue")
                onClicked: card.review.keep()
            }
            Item {
                width: 1
                height: 28
            }
            AppButton {
                objectName: "retakeButton"
                anchors.horizontalCenter: parent.horizontalCenter
                width: 260
                implicitHeight: card.compact ? 76 : 84
                font.pixelSize: card.compact ? 17 : 18
                kind: AppButton.Outlined
                enabled: card.review.decidable
                icon.name: "replay"
                text: Texts.get("capture_retake")
                onClicked: card.review.retake()
            }
            AppText {
                width: parent.width
                topPadding: 20
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
                font.pixelSize: width < 400 ? 16 : 20 // in one line
                opacity: card.review.decidable ? 1 : 0 // keeps its room
                text: card.review.secondsLeft > 0 ? Texts.get("capture_auto_continue", {
                    seconds: card.review.secondsLeft
                }) : Texts.get("capture_manual_continue")
            }
        }
    }
}
