import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// The code behind which guests record their blessings, to be shown to them or put on their tables.
Dialog {
    id: dialog

    required property BlessingCodesModel model

    readonly property bool ready: !model.loading && model.problem === "" && model.guestUrl !== ""

    Component.onCompleted: model.load()

    contentItem: ColumnLayout {
        spacing: 12

        CodeHeading {
            icon: "filmstrip"
            title: Texts.get("blessing_dialog_title")
            subtitle: dialog.model.eventName === "" ? Texts.get("blessing_dialog_hint") : Texts.get("blessing_dialog_count", {
                event: dialog.model.eventName,
                count: dialog.model.videos
            })
            onCloseAsked: dialog.close()
        }
        ColumnLayout {
            Layout.preferredHeight: 200
            visible: !dialog.ready
            spacing: 12

            BusySpinner {
                Layout.alignment: Qt.AlignHCenter
                visible: dialog.model.loading
            }
            AppText {
                objectName: "blessingDialogProblem"
                Layout.fillWidth: true
                role: AppText.Secondary
                text: dialog.model.loading ? Texts.get("blessing_dialog_making") : dialog.model.problem
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
            }
            AppButton {
                objectName: "blessingDialogRetry"
                Layout.alignment: Qt.AlignHCenter
                visible: !dialog.model.loading
                kind: AppButton.Outlined
                icon.name: "refresh"
                text: Texts.get("action_retry")
                onClicked: dialog.model.retry()
            }
        }
        QrCodeView {
            objectName: "blessingDialogCode"
            Layout.alignment: Qt.AlignHCenter
            visible: dialog.ready
            code: dialog.model.code
        }
        AlbumAddressRow {
            visible: dialog.ready
            icon: "filmstrip"
            address: dialog.model.guestUrl
            onCopyAsked: dialog.model.copy(address, Texts.get("album_link_copied"))
        }
        AppButton {
            objectName: "blessingDialogSave"
            Layout.fillWidth: true
            visible: dialog.ready
            icon.name: "download"
            text: Texts.get("blessing_dialog_save")
            onClicked: dialog.model.saveCode()
        }
        RowLayout {
            visible: dialog.ready
            spacing: 12

            AppButton {
                Layout.fillWidth: true
                visible: dialog.model.wallUrl !== ""
                kind: AppButton.Outlined
                text: Texts.get("blessing_wall")
                onClicked: dialog.model.openWall()
            }
            AppButton {
                Layout.fillWidth: true
                kind: AppButton.Outlined
                text: Texts.get("blessing_dialog_print", {
                    count: dialog.model.tableCodes
                })
                onClicked: dialog.model.openPrintPage()
            }
        }
        NoteBox {
            visible: dialog.ready
            text: Texts.get("blessing_dialog_tip")
        }
    }
}
