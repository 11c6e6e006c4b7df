import QtQuick
import QtQuick.Layouts
import Kiosk.Cameras
import Kiosk.Ui

// How the tried camera stands, its last photo, and what happened.
ColumnLayout {
    id: report

    required property CameraTestModel model

    spacing: 12

    SectionCard {
        title: Texts.get("camera_test_status")

        DetailRow {
            label: Texts.get("camera_test_state")
            value: report.model.stateText
        }
        DetailRow {
            label: Texts.get("camera_test_name")
            value: report.model.currentName || Texts.get("camera_test_not_connected")
        }
        DetailRow {
            label: Texts.get("camera_test_id")
            value: report.model.currentId || "-"
        }
        DetailRow {
            visible: report.model.photoPath !== ""
            label: Texts.get("camera_test_photo_size")
            value: report.model.photoSize.width + " x " + report.model.photoSize.height
        }
        DetailRow {
            visible: report.model.photoPath !== ""
            label: Texts.get("camera_test_photo_time")
            value: report.model.photoMs + " ms"
        }
        DetailRow {
            visible: report.model.lastError !== ""
            label: Texts.get("camera_test_last_error")
            value: report.model.lastError
        }
    }
    SectionCard {
        title: Texts.get("camera_test_last_photo")

        Rectangle {
            Layout.fillWidth: true
            Layout.preferredHeight: 120
            color: Theme.track
            clip: true

            Icon {
                anchors.centerIn: parent
                visible: photo.status !== Image.Ready
                name: photo.status === Image.Error ? "image-broken" : "image"
                size: 32
                color: Theme.textMuted
            }
            Image {
                id: photo

                anchors.fill: parent
                source: report.model.photoUrl
                sourceSize.width: 600
                fillMode: Image.PreserveAspectCrop
                asynchronous: true
                autoTransform: true
            }
        }
        AppText {
            Layout.fillWidth: true
            visible: text !== ""
            role: AppText.Small
            text: report.model.photoPath
            elide: Text.ElideMiddle
        }
    }
    SectionCard {
        Layout.fillHeight: true
        title: Texts.get("camera_test_log")
        trailing: IconButton {
            icon.name: "delete"
            text: Texts.get("camera_test_clear_log")
            onClicked: report.model.clearLog()
        }

        ListView {
            objectName: "cameraLog"
            Layout.fillWidth: true
            Layout.fillHeight: true
            clip: true
            model: report.model.log
            delegate: Text {
                required property var modelData

                width: ListView.view.width
                text: modelData.text
                textFormat: Text.PlainText
                font.family: "monospace"
                font.pixelSize: 11
                wrapMode: Text.WrapAnywhere
                color: modelData.isProblem ? Theme.danger : Theme.textSecondary
            }
        }
    }
}
