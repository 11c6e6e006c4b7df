import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// Many designed pictures become templates at once.
Dialog {
    id: dialog

    required property BatchImport model
    readonly property bool idle: !model.running && !model.done

    widest: 600
    closePolicy: model.running ? Dialog.NoAutoClose : Dialog.CloseOnEscape

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            role: AppText.Heading
            text: Texts.get("batch_title")
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("batch_hint")
            wrapMode: Text.Wrap
        }
        InputField {
            objectName: "batchSeries"
            Layout.fillWidth: true
            enabled: dialog.idle
            maximumLength: 60
            label: Texts.get("batch_series")
            placeholder: Texts.get("batch_series_example")
            problem: text.trim() === "" && dialog.model.files.length > 0 ? Texts.get("batch_series_missing") : ""
            onEdited: text => dialog.model.series = text
            Component.onCompleted: text = dialog.model.series
        }
        InputField {
            objectName: "batchGroup"
            Layout.fillWidth: true
            enabled: dialog.idle
            maximumLength: 60
            label: Texts.get("batch_group")
            placeholder: Texts.get("batch_group_example")
            problem: text.trim() === "" && dialog.model.files.length > 0 ? Texts.get("batch_group_missing") : ""
            onEdited: text => dialog.model.group = text
            Component.onCompleted: text = dialog.model.group
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("batch_names")
            wrapMode: Text.Wrap
        }
        AppButton {
            objectName: "batchFiles"
            kind: AppButton.Outlined
            enabled: dialog.idle
            icon.name: "image-multiple"
            text: dialog.model.files.length === 0 ? Texts.get("batch_choose") : Texts.get("batch_chosen", {
                count: dialog.model.files.length
            })
            onClicked: files.ask()
        }
        AppText {
            Layout.fillWidth: true
            visible: text !== ""
            role: AppText.Small
            text: Array.from(dialog.model.names).join("、") + (dialog.model.files.length > 5 ? Texts.get("batch_more") : "")
            wrapMode: Text.Wrap
        }
        ProgressLine {
            Layout.fillWidth: true
            visible: dialog.model.running
            value: dialog.model.processed / Math.max(1, dialog.model.files.length)
        }
        AppText {
            Layout.fillWidth: true
            visible: !dialog.idle
            role: dialog.model.done ? AppText.Label : AppText.Secondary
            text: dialog.model.done ? Texts.get("batch_done", {
                created: dialog.model.created,
                failed: dialog.model.files.length - dialog.model.created
            }) : Texts.get("batch_running", {
                processed: dialog.model.processed,
                total: dialog.model.files.length,
                created: dialog.model.created
            })
            wrapMode: Text.Wrap
        }
        Flickable {
            objectName: "batchProblems"
            Layout.fillWidth: true
            implicitHeight: Math.min(problems.implicitHeight, 160)
            visible: dialog.model.problems.length > 0
            contentHeight: problems.implicitHeight
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}

            TextEdit {
                id: problems

                width: parent.width - 14
                readOnly: true
                selectByMouse: true
                text: Array.from(dialog.model.problems).join("\n")
                font.pixelSize: 12
                color: Theme.danger
                wrapMode: Text.Wrap
            }
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                objectName: "closeBatch"
                kind: dialog.model.done ? AppButton.Filled : AppButton.Plain
                enabled: !dialog.model.running
                text: dialog.model.done ? Texts.get("tpl_done") : Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "startBatch"
                visible: !dialog.model.done
                enabled: dialog.idle && dialog.model.files.length > 0 && dialog.model.series.trim() !== "" && dialog.model.group.trim() !== ""
                text: Texts.get("batch_start")
                onClicked: dialog.model.start()
            }
        }
    }
    FileChooser {
        id: files

        title: Texts.get("batch_choose")
        wanted: FileChooserModel.Files
        endings: ["png", "jpg", "jpeg", "webp"]
        onChosen: paths => dialog.model.files = paths
    }
}
