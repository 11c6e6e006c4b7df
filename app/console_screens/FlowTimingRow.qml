import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// One wait: whether it ends by itself, and after how many seconds.
Column {
    id: row

    required property string step
    required property string label
    required property string hint
    required property bool on
    required property int seconds
    required property bool saving

    signal saveAsked(bool enabled, string typed)

    width: parent?.width ?? 0
    spacing: 8

    Line {
        width: parent.width
    }
    SettingRow {
        label: row.label
        subtitle: row.hint

        SettingsSwitch {
            objectName: "flow-" + row.step + "-enabled"
            enabled: !row.saving
            value: row.on
            onChangeAsked: value => {
                if (!value)
                    field.text = row.seconds;
                row.saveAsked(value, field.text);
            }
        }
    }
    WrappingRow {
        InputField {
            id: field

            objectName: "flow-" + row.step + "-seconds"
            width: 132
            enabled: row.on && !row.saving
            maximumLength: 3
            inputMethodHints: Qt.ImhDigitsOnly
            validator: RegularExpressionValidator {
                regularExpression: /\d*/
            }
            placeholder: Texts.get("flow_wait_seconds")
            Component.onCompleted: text = row.seconds
            onAccepted: row.saveAsked(row.on, text)

            AppText {
                anchors.right: parent.right
                anchors.rightMargin: 12
                anchors.verticalCenter: parent.verticalCenter
                role: AppText.Secondary
                text: Texts.get("common_seconds")
            }
        }
        AppButton {
            objectName: "flow-" + row.step + "-save"
            kind: AppButton.Outlined
            enabled: row.on && !row.saving
            text: Texts.get("flow_save_time")
            onClicked: row.saveAsked(row.on, field.text)
        }
        AppText {
            height: 42
            verticalAlignment: Text.AlignVCenter
            role: AppText.Secondary
            text: row.on ? Texts.get("flow_auto_mode") : Texts.get("flow_manual_mode")
        }
    }
}
