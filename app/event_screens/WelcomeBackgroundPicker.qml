import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.EventScreens

// The host's own picture behind the start button.
PlainCard {
    id: card

    required property EventEditorModel model

    readonly property string path: model.draft.picture

    padding: 16
    spacing: 10

    RowLayout {
        spacing: 8

        Icon {
            name: "image-album"
            color: Theme.brand
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            text: Texts.get("event_picture")
        }
        AppText {
            role: AppText.Small
            text: Texts.get("event_optional")
        }
    }
    Rectangle {
        Layout.fillWidth: true
        Layout.preferredHeight: width * 9 / 16
        visible: card.path !== ""
        radius: Theme.radius
        color: Theme.track

        Image {
            id: picture

            anchors.fill: parent
            source: card.model.pictureUrl
            sourceSize.width: 1000
            fillMode: Image.PreserveAspectFit
            autoTransform: true
            asynchronous: true
        }
        AppText {
            anchors.centerIn: parent
            visible: picture.status === Image.Error || picture.status === Image.Null
            role: AppText.Secondary
            color: Theme.danger
            text: Texts.get("event_picture_gone")
        }
    }
    AppText {
        Layout.fillWidth: true
        visible: card.path !== ""
        role: AppText.Small
        text: card.path.split("/").pop() + (card.model.pictureSize.width > 0 ? "　" + card.model.pictureSize.width + " × " + card.model.pictureSize.height + " px" : "")
        elide: Text.ElideMiddle
    }
    WrappingRow {
        spacing: 8

        AppButton {
            objectName: "choosePicture"
            kind: AppButton.Outlined
            enabled: !card.model.isReadingPicture
            busy: card.model.isReadingPicture
            icon.name: "upload"
            text: busy ? Texts.get("event_picture_reading") : card.path === "" ? Texts.get("event_picture_choose") : Texts.get("event_picture_change")
            onClicked: files.ask()
        }
        AppButton {
            objectName: "resetPicture"
            visible: card.path !== ""
            kind: AppButton.Plain
            enabled: !card.model.isReadingPicture
            icon.name: "backup-restore"
            text: Texts.get("event_picture_reset")
            onClicked: card.model.choosePicture("")
        }
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: Texts.get("event_picture_hint")
        wrapMode: Text.Wrap
    }
    AppText {
        objectName: "pictureProblem"
        Layout.fillWidth: true
        visible: text !== ""
        role: AppText.Small
        color: Theme.danger
        text: card.model.pictureProblem
        wrapMode: Text.Wrap
    }
    FileChooser {
        id: files

        title: Texts.get("event_picture")
        wanted: FileChooserModel.File
        endings: ["png", "jpg", "jpeg", "webp"]
        onChosen: paths => card.model.choosePicture(paths[0])
    }
}
