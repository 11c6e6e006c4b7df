import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// The photo that was just taken, and the question whether it stays.
Rectangle {
    id: panel

    required property ShotReviewModel review

    readonly property bool tall: height > width
    readonly property bool compact: width < 850

    property bool hasCode: false
    property string animation // the maker's, for a photo that is there

    signal leave
    signal codeAsked

    color: Theme.page

    MouseArea {
        anchors.fill: parent // nothing below it is touched
    }
    Row {
        x: 24
        height: 64
        spacing: 10

        Icon {
            anchors.verticalCenter: parent.verticalCenter
            name: "camera"
            size: 24
            color: Theme.brand
        }
        AppText {
            anchors.verticalCenter: parent.verticalCenter
            role: AppText.Section
            text: Texts.get("brand_name")
        }
    }
    AppButton {
        objectName: "reviewCodeButton"
        x: back.x - width - 8
        y: 8
        implicitHeight: 48
        visible: panel.hasCode
        kind: AppButton.Plain
        icon.name: "qrcode"
        text: Texts.get("capture_album_code")
        onClicked: panel.codeAsked()
    }
    AppButton {
        id: back

        objectName: "backButton"
        x: parent.width - width - 16
        y: 8
        implicitHeight: 48
        kind: AppButton.Plain
        icon.name: "close"
        text: Texts.get("capture_return_home")
        onClicked: panel.leave()
    }
    ReviewPhoto {
        id: photo

        x: 24
        y: 64
        width: panel.tall ? parent.width - 48 : decision.x - x - (panel.compact ? 16 : 24)
        height: (panel.tall ? decision.y - 20 : progress.y - 12) - y
        review: panel.review
    }
    ReviewDecision {
        id: decision

        x: panel.tall ? 24 : parent.width - width - 24
        y: panel.tall ? progress.y - 12 - height : 64
        width: panel.tall ? parent.width - 48 : panel.compact ? 304 : 320
        height: panel.tall ? Math.min(560, Math.max(400, 0.4 * parent.height)) : progress.y - 12 - y
        compact: panel.compact
        review: panel.review
        animation: panel.animation
    }
    AppText {
        id: progress

        anchors.horizontalCenter: parent.horizontalCenter
        anchors.bottom: parent.bottom
        anchors.bottomMargin: 16
        role: AppText.Body
        color: Theme.textSecondary
        text: Texts.get("capture_review_progress", {
            shot: panel.review.shot,
            total: panel.review.total
        })
    }
}
