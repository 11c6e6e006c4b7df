import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.EventScreens

// The facts of one event.
Dialog {
    id: dialog

    required property EventEditorModel model

    width: Math.min(640, parent ? parent.width - 48 : 640)
    closePolicy: Dialog.CloseOnEscape

    contentItem: ColumnLayout {
        spacing: 18

        RowLayout {
            ColumnLayout {
                spacing: 4

                AppText {
                    role: AppText.Heading
                    text: dialog.model.isNew ? "创建新活动" : "修改活动"
                }
                AppText {
                    role: AppText.Secondary
                    text: dialog.model.isNew ? "填写活动基本信息，让每一个瞬间都有意义" : "修改活动信息与模板配置"
                }
            }
            Item {
                Layout.fillWidth: true
            }
            IconButton {
                objectName: "closeEditor"
                icon.name: "close"
                text: "关闭"
                onClicked: dialog.close()
            }
        }
        InputField {
            objectName: "eventName"
            Layout.fillWidth: true
            label: "事件名称 *"
            placeholder: "例：小满的婚礼"
            onEdited: text => dialog.model.name = text
            Component.onCompleted: {
                text = dialog.model.name;
                input.forceActiveFocus();
            }
        }
        OptionSelector {
            objectName: "eventType"
            options: ["婚礼", "生日", "派对", "商务", "其他"]
            value: options[dialog.model.type]
            onChosen: option => dialog.model.type = options.indexOf(option)
        }
        InputField {
            objectName: "eventLocation"
            Layout.fillWidth: true
            label: "活动地点"
            placeholder: "输入活动地点"
            onEdited: text => dialog.model.location = text
            Component.onCompleted: text = dialog.model.location
        }
        GridLayout {
            columns: width < 480 ? 1 : 2
            columnSpacing: 12
            rowSpacing: 10

            DateTimeRow {
                objectName: "eventStart"
                label: "开始时间"
                value: dialog.model.start
                onChosen: time => dialog.model.start = time
            }
            DateTimeRow {
                objectName: "eventEnd"
                label: "结束时间"
                value: dialog.model.end
                onChosen: time => dialog.model.end = time
            }
        }
        ColumnLayout {
            spacing: 4

            InputField {
                objectName: "eventFolder"
                Layout.fillWidth: true
                label: "底片保存文件夹（可选）"
                placeholder: "留空则自动生成默认路径"
                onEdited: text => dialog.model.folder = text
                Component.onCompleted: text = dialog.model.folder
            }
            AppText {
                role: AppText.Small
                text: "每次拍摄的照片底片将自动保存到此文件夹"
            }
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                kind: AppButton.Plain
                enabled: !dialog.model.isSaving
                text: "取消"
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "saveEvent"
                Layout.preferredWidth: 180
                Layout.preferredHeight: 48
                enabled: dialog.model.canSave || dialog.model.isSaving
                busy: dialog.model.isSaving
                icon.name: "check"
                text: dialog.model.isNew ? "创建活动" : "保存修改"
                onClicked: dialog.model.save()
            }
        }
    }
}
