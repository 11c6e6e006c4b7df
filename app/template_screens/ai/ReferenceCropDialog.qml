import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// Which part of the reference is kept.
Dialog {
    id: dialog

    required property ReferenceCrop model

    signal finished(bool apply)

    widest: 568
    closePolicy: Dialog.NoAutoClose
    onClosed: finished(false)

    contentItem: ColumnLayout {
        spacing: 16
        Keys.onEscapePressed: dialog.finished(false)

        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: Texts.get("ai_tpl_crop")
        }
        MarkingCanvas {
            objectName: "cropCanvas"
            Layout.fillWidth: true
            Layout.preferredHeight: Math.min(520, dialog.room.height - 150)
            aspect: dialog.model.aspect
            picture: dialog.model.picture
            regions: dialog.model.regions
            label: "ai_tpl_kept"
            selected: 0
            onGrabbed: dialog.model.grab()
            onDragged: (dx, dy, resizes) => dialog.model.drag(dx, dy, resizes)
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                objectName: "cancelCrop"
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.finished(false)
            }
            AppButton {
                objectName: "applyCrop"
                focus: true
                text: Texts.get("ai_tpl_crop_apply")
                onClicked: dialog.finished(true)
            }
        }
    }
}
