import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// One new release: fetches it while the booth is used, and installs it when the operator says so.
Dialog {
    id: dialog

    required property UpdateDialogModel model

    readonly property bool idle: !model.loading && !model.installing

    widest: 640
    closePolicy: model.installing ? Dialog.NoAutoClose : Dialog.CloseOnEscape

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            objectName: "updateTitle"
            Layout.fillWidth: true
            role: AppText.Heading
            text: dialog.model.title
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: dialog.model.present + "　" + dialog.model.size
            wrapMode: Text.Wrap
        }
        ScrollingColumn {
            highest: Math.max(60, Math.min(240, dialog.room.height - 420))

            ReadableText {
                text: dialog.model.notes
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("update_explained")
            wrapMode: Text.Wrap
        }
        NoteBox {
            visible: !dialog.model.isCurrent
            text: Texts.get("update_outdated")
        }
        ColumnLayout {
            visible: !dialog.idle
            spacing: 6

            ProgressLine {
                Layout.fillWidth: true
                visible: dialog.model.progress >= 0
                value: Math.max(0, dialog.model.progress)
            }
            RowLayout {
                spacing: 8

                BusySpinner {
                    visible: dialog.model.progress < 0
                    size: 16
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Secondary
                    text: dialog.model.doing
                }
            }
        }
        AppText {
            Layout.fillWidth: true
            objectName: "updateReady"
            visible: dialog.model.ready
            color: Theme.success
            text: Texts.get("update_ready")
            wrapMode: Text.Wrap
        }
        AppText {
            objectName: "updateProblem"
            Layout.fillWidth: true
            visible: text !== ""
            color: Theme.danger
            text: dialog.model.problem
            wrapMode: Text.Wrap
        }
        WrappingRow {
            Layout.topMargin: 8
            layoutDirection: Qt.RightToLeft

            AppButton {
                objectName: "updateMain"
                visible: dialog.idle
                enabled: dialog.model.isCurrent
                text: dialog.model.ready ? Texts.get("update_install") : Texts.get("update_download")
                onClicked: dialog.model.ready ? dialog.model.install() : dialog.model.download()
            }
            AppButton {
                objectName: "updateCancel"
                visible: dialog.model.loading
                kind: AppButton.Outlined
                text: Texts.get("update_cancel")
                onClicked: dialog.model.cancel()
            }
            AppButton {
                objectName: "updateWebsite"
                visible: dialog.idle
                kind: AppButton.Outlined
                text: Texts.get("update_website")
                onClicked: dialog.model.openWebsite()
            }
            AppButton {
                objectName: "updateClose"
                implicitHeight: 42 // as its neighbours
                visible: !dialog.model.installing
                kind: AppButton.Plain
                text: dialog.model.loading ? Texts.get("update_background") : Texts.get("update_remind")
                onClicked: {
                    if (dialog.idle)
                        dialog.model.putOff();
                    dialog.close();
                }
            }
        }
    }
}
