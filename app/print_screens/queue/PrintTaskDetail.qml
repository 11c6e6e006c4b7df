import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// The chosen job's photo, and its buttons. They rest for a moment when another job takes the place of the shown one, so
// that a second press never meets it.
ColumnLayout {
    id: pane

    required property PrintTaskMonitorModel model

    readonly property var job: model.shown
    readonly property bool ready: job.recordKey !== "" && model.settled

    objectName: "print-task-large-preview"
    spacing: 8

    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Strong
            text: pane.job.recordKey === "" ? Texts.get("monitor_none_chosen") : pane.job.title
            elide: Text.ElideRight
        }
        IconButton {
            objectName: "print-task-enlarge"
            visible: picture.source != ""
            icon.name: "fullscreen"
            text: Texts.get("photo_enlarge")
            onClicked: photo.show(pane.job.title, pane.job.picture, pane.job.thumbnail)
        }
    }
    Rectangle {
        Layout.fillWidth: true
        Layout.fillHeight: true
        Layout.minimumHeight: 80
        radius: Theme.radius
        color: Theme.page

        Image {
            id: picture

            anchors.fill: parent
            anchors.margins: 8
            asynchronous: true
            autoTransform: true
            fillMode: Image.PreserveAspectFit
            source: pane.job.picture != "" ? pane.job.picture : pane.job.thumbnail
            sourceSize.width: 1200
        }
        AppText {
            anchors.centerIn: parent
            visible: pane.job.recordKey !== "" && (picture.status === Image.Error || picture.source == "")
            role: AppText.Secondary
            text: Texts.get("monitor_no_picture")
        }
    }
    AppText {
        Layout.fillWidth: true
        visible: text !== ""
        role: AppText.Secondary
        text: pane.job.details
        wrapMode: Text.Wrap
    }
    AppText {
        objectName: "print-task-message"
        Layout.fillWidth: true
        visible: text !== ""
        role: AppText.Label
        color: Theme.danger
        text: pane.job.message
        wrapMode: Text.Wrap
    }
    WrappingRow {
        visible: pane.job.recordKey !== ""

        AppButton {
            objectName: "print-task-reprint"
            visible: pane.job.reprint !== ""
            enabled: pane.ready && pane.job.canReprint
            icon.name: "printer"
            text: pane.job.reprint && Texts.get(pane.job.reprint)
            onClicked: pane.model.reprint(pane.job.recordKey)
        }
        AppButton {
            objectName: "print-task-promote"
            visible: pane.job.isWaiting
            enabled: pane.ready
            icon.name: "arrow-up"
            text: Texts.get("monitor_to_front")
            onClicked: pane.model.moveToFront(pane.job.recordKey)
        }
        AppButton {
            objectName: "print-task-demote"
            visible: pane.job.isWaiting
            enabled: pane.ready
            kind: AppButton.Outlined
            text: Texts.get("monitor_to_back")
            onClicked: pane.model.moveToBack(pane.job.recordKey)
        }
        AppButton {
            objectName: "print-task-cancel"
            visible: pane.job.canCancel
            enabled: pane.ready
            kind: AppButton.Outlined
            text: Texts.get("print_cancel")
            onClicked: pane.model.cancel(pane.job.recordKey)
        }
        AppButton {
            objectName: "print-task-delete"
            enabled: pane.ready && pane.job.canRemove
            kind: AppButton.Plain
            danger: true
            text: Texts.get("print_remove")
            onClicked: removal.ask(pane.job.recordKey, pane.job.removal)
        }
    }
    PrintedPhotoDialog {
        id: photo
    }
    ConfirmDialog {
        id: removal

        property string recordKey

        function ask(key: string, question: string) {
            recordKey = key;
            message = question;
            open();
        }

        title: Texts.get("monitor_remove_title")
        confirmLabel: Texts.get("monitor_remove")
        danger: true
        onConfirmed: pane.model.remove(recordKey)
    }
}
