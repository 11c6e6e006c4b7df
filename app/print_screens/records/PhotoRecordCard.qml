import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// A photo with its prints, and the ways to print it again.
Rectangle {
    id: card

    required property var modelData // PhotoRecord
    required property int index

    readonly property var photo: modelData
    readonly property bool canReprint: photo.recordKey !== "" && !photo.ordering

    signal reprintAsked
    signal copiesAsked
    signal historyAsked
    signal tickAsked
    signal photoAsked

    width: 174
    height: column.implicitHeight + 16
    radius: Theme.radius
    color: Theme.page

    ColumnLayout {
        id: column

        x: 8
        y: 8
        width: parent.width - 16
        spacing: 4

        Rectangle {
            objectName: "print-photo-view-" + card.index
            Layout.fillWidth: true
            Layout.preferredHeight: 150
            radius: 5
            color: Theme.track

            Icon {
                anchors.centerIn: parent
                visible: picture.status !== Image.Ready
                name: "image"
                color: Theme.textMuted
            }
            Image {
                id: picture

                anchors.fill: parent
                asynchronous: true
                fillMode: Image.PreserveAspectFit
                source: card.photo.thumbnail
                sourceSize.width: 256
            }
            TapHandler {
                enabled: card.photo.picture != ""
                onTapped: card.photoAsked()
            }
        }
        RowLayout {
            spacing: 0

            CheckOption {
                objectName: "print-photo-select-" + card.index
                Layout.preferredWidth: 30
                visible: card.photo.recordKey !== ""
                checked: card.photo.ticked
                onToggled: card.tickAsked()
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: card.photo.number
                elide: Text.ElideMiddle
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: card.photo.total + "\n" + card.photo.latest
            wrapMode: Text.Wrap
        }
        AppButton {
            Layout.fillWidth: true
            kind: AppButton.Plain
            text: Texts.get("records_history")
            onClicked: card.historyAsked()
        }
        AppButton {
            objectName: "print-photo-quick-" + card.index
            Layout.fillWidth: true
            kind: AppButton.Outlined
            enabled: card.canReprint
            text: card.photo.ordering ? Texts.get("records_ordering") : card.photo.recordKey ? Texts.get("records_quick") : Texts.get("records_no_picture")
            onClicked: card.reprintAsked()
        }
        AppButton {
            objectName: "print-photo-copies-" + card.index
            Layout.fillWidth: true
            kind: AppButton.Plain
            enabled: card.canReprint
            text: Texts.get("records_choose_copies")
            onClicked: card.copiesAsked()
        }
    }
}
