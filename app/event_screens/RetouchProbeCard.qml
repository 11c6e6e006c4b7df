import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.EventScreens
import Kiosk.Ui

// Lets the operator send one photo to the retouching program and see it come back, before guests depend on it.
ColumnLayout {
    id: card

    required property RetouchProbeModel model
    required property string program

    spacing: 10
    Component.onDestruction: model.cancel()

    component Photo: ColumnLayout {
        id: photo

        required property string label
        required property var picture

        Layout.fillWidth: true
        Layout.preferredWidth: 1 // both the same
        spacing: 4

        Remark {
            text: photo.label
        }
        PictureView {
            Layout.fillWidth: true
            implicitHeight: 160
            picture: photo.picture
        }
    }

    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        font.weight: Font.DemiBold
        color: Theme.text
        text: card.program === "pixelCake" ? Texts.get("probe_pixelCake") : Texts.get("probe_magicMirror")
        wrapMode: Text.Wrap
    }
    Remark {
        text: Texts.get("probe_roles")
    }
    AppButton {
        objectName: "showSteps"
        Layout.leftMargin: -12
        kind: AppButton.Plain
        font.pixelSize: 12
        icon.name: steps.visible ? "chevron-up" : "chevron-down"
        text: Texts.get("probe_steps")
        onClicked: steps.visible = !steps.visible
    }
    ColumnLayout {
        id: steps

        visible: false
        spacing: 8

        T.TextArea {
            objectName: "setupSteps"
            Layout.fillWidth: true
            readOnly: true
            selectByMouse: true
            selectionColor: Theme.brand
            selectedTextColor: Theme.brandText
            font.pixelSize: 11
            color: Theme.textSecondary
            text: card.model.steps
            wrapMode: Text.Wrap
        }
        Remark {
            text: Texts.get("probe_folder_rules")
        }
        AppButton {
            objectName: "copySteps"
            Layout.leftMargin: -12
            kind: AppButton.Plain
            font.pixelSize: 12
            icon.name: "content-copy"
            text: Texts.get("probe_steps_copy")
            onClicked: card.model.copySteps()
        }
    }
    Remark {
        text: Texts.get("probe_costs")
    }
    WrappingRow {
        AppButton {
            objectName: "testRetouching"
            kind: AppButton.Outlined
            enabled: !card.model.isTesting
            busy: card.model.isTesting
            icon.name: "sync"
            text: card.model.isTesting ? Texts.get("probe_running") : Texts.get("probe_start")
            onClicked: card.model.test()
        }
        AppButton {
            objectName: "cancelTest"
            visible: card.model.isTesting
            kind: AppButton.Plain
            enabled: card.model.isWaiting
            text: Texts.get("probe_cancel")
            onClicked: card.model.cancel()
        }
    }
    AppText {
        objectName: "probeMessage"
        Layout.fillWidth: true
        visible: text !== ""
        role: AppText.Small
        font.pixelSize: 11
        color: Theme.text
        text: card.model.message
        wrapMode: Text.Wrap
    }
    ColumnLayout {
        visible: card.model.hasResult
        spacing: 8

        AppText {
            objectName: "probeUnchanged"
            Layout.fillWidth: true
            visible: card.model.isUnchanged
            role: AppText.Small
            color: Theme.danger
            text: Texts.get("probe_unchanged")
            wrapMode: Text.Wrap
        }
        RowLayout {
            spacing: 10

            Photo {
                objectName: "sentPhoto"
                label: Texts.get("probe_sent")
                picture: card.model.sentPhoto
            }
            Photo {
                objectName: "returnedPhoto"
                label: Texts.get("probe_returned")
                picture: card.model.returnedPhoto
            }
        }
    }
    FileChooser {
        id: photos

        title: Texts.get("probe_photo")
        wanted: FileChooserModel.File
        endings: ["jpg", "jpeg", "png", "webp"]
        onChosen: paths => card.model.send(paths[0])
        onCancelled: card.model.send("")
    }
    Connections {
        target: card.model

        function onPhotoWanted(): void {
            photos.ask();
        }
    }
}
