import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// How many photos wait for the cloud, and why.
ColumnLayout {
    id: panel

    required property VendorCloudModel model

    readonly property bool broken: model.queueProblem !== ""

    visible: broken || model.pending + model.uploaded + model.failed + model.paused + model.reasons.length > 0
    spacing: 12

    component Count: ColumnLayout {
        id: count

        property int value
        property string label
        property color ink: Theme.text

        Layout.fillWidth: true
        Layout.preferredWidth: 1
        spacing: 0

        AppText {
            role: AppText.Heading
            text: count.value.toLocaleString(Qt.locale("zh_CN"), "f", 0)
            color: count.value > 0 ? count.ink : Theme.textSecondary
        }
        AppText {
            role: AppText.Small
            text: count.label
        }
    }

    NoteBox {
        objectName: "queueProblem"
        visible: panel.broken
        danger: true
        icon: "alert-circle-outline"
        text: panel.model.queueProblem
    }
    AppButton {
        objectName: "retryStorage"
        visible: panel.broken
        kind: AppButton.Outlined
        icon.name: "refresh"
        text: Texts.get("cloud_retry_storage")
        onClicked: panel.model.retryStorage()
    }
    RowLayout {
        visible: !panel.broken
        spacing: 12

        Count {
            value: panel.model.pending
            label: Texts.get("settings_upload_pending")
        }
        Count {
            value: panel.model.uploaded
            label: Texts.get("settings_upload_done")
            ink: Theme.success
        }
        Count {
            value: panel.model.failed
            label: Texts.get("settings_upload_failed")
            ink: Theme.danger
        }
        Count {
            value: panel.model.paused
            label: Texts.get("settings_upload_paused")
        }
    }
    LayoutRepeater {
        model: panel.broken ? [] : panel.model.reasons

        delegate: AppText {
            required property string modelData

            objectName: "pauseReason"
            Layout.fillWidth: true
            role: AppText.Small
            text: modelData
            wrapMode: Text.Wrap
        }
    }
    AppButton {
        objectName: "retryUploads"
        visible: !panel.broken
        enabled: panel.model.canRetry
        kind: AppButton.Outlined
        icon.name: "refresh"
        text: Texts.get("settings_upload_retry")
        onClicked: panel.model.retry()
    }
}
