import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// The chosen job's photo, and its buttons. They rest for a moment when another job takes the place of the shown one, so
// that a second press never meets it.
ColumnLayout {
    id: pane

    required property PrintTaskMonitorModel model
    required property QuickReprintModel reprint

    readonly property var job: model.shown
    readonly property string recordKey: job.recordKey
    readonly property bool ready: recordKey !== "" && model.settled

    objectName: "print-task-large-preview"
    spacing: 8
    onRecordKeyChanged: {
        closer.zoomTo(1, 0, 0);
        picture.unreadable = false;
    }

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
            onClicked: photo.show(pane.job.heading, pane.job.picture, pane.job.thumbnail)
        }
    }
    Rectangle {
        Layout.fillWidth: true
        Layout.fillHeight: true
        Layout.minimumHeight: 80
        radius: Theme.radius
        color: Theme.page

        ZoomPane {
            id: closer

            anchors.fill: parent
            anchors.margins: 8

            Image {
                id: picture

                property bool unreadable: false // then its preview stands in

                anchors.fill: parent
                asynchronous: true
                autoTransform: true
                fillMode: Image.PreserveAspectFit
                source: pane.job.picture != "" && !unreadable ? pane.job.picture : pane.job.thumbnail
                // Thin lines would vanish in a picture that is made much smaller afterwards.
                function sideOf(length: real): int {
                    return closer.zoom > 1 ? 2048 : Math.max(320, Math.min(2048, Math.ceil(length * Screen.devicePixelRatio)));
                }
                sourceSize.width: sideOf(closer.width)
                sourceSize.height: sideOf(closer.height)
                mipmap: true
                onStatusChanged: if (status === Image.Error)
                    unreadable = true
            }
        }
        AppText {
            anchors.centerIn: parent
            visible: pane.job.recordKey !== "" && (picture.status === Image.Error || picture.source == "")
            role: AppText.Secondary
            text: Texts.get("monitor_no_picture")
        }
    }
    AppText {
        objectName: "print-task-state"
        Layout.fillWidth: true
        visible: text !== ""
        role: AppText.Label
        color: pane.job.good ? Theme.success : Theme.brandDark
        text: pane.job.state
        elide: Text.ElideRight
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
        AppButton {
            objectName: "print-task-reprint"
            visible: pane.job.reprint !== ""
            enabled: pane.ready && pane.job.canReprint
            icon.name: "printer"
            text: pane.job.reprint && Texts.get(pane.job.reprint)
            onClicked: pane.model.reprint(pane.job.recordKey)
        }
        AppText {
            objectName: "print-task-resubmitted"
            height: 44
            verticalAlignment: Text.AlignVCenter
            visible: pane.job.resubmitted
            role: AppText.Label
            color: Theme.success
            text: Texts.get("print_again_done")
        }
        AppButton {
            objectName: "print-task-promote"
            enabled: pane.ready && pane.job.isWaiting
            kind: AppButton.Outlined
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
    InlineQuickReprintPanel {
        Layout.fillWidth: true
        model: pane.reprint
        photo: pane.model.tab === PrintTaskMonitorModel.Printed ? pane.job.recordKey : ""
        onFound: recordKey => pane.model.find(recordKey)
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
