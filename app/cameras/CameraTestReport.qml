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
        title: "状态"

        DetailRow {
            label: "当前状态"
            value: report.model.stateText
        }
        DetailRow {
            label: "设备名称"
            value: report.model.currentName || "未连接"
        }
        DetailRow {
            label: "设备 ID"
            value: report.model.currentId || "-"
        }
        DetailRow {
            visible: report.model.photoPath !== ""
            label: "图片尺寸"
            value: report.model.photoSize.width + " x " + report.model.photoSize.height
        }
        DetailRow {
            visible: report.model.photoPath !== ""
            label: "拍照耗时"
            value: report.model.photoMs + " ms"
        }
        DetailRow {
            visible: report.model.lastError !== ""
            label: "最后错误"
            value: report.model.lastError
        }
    }
    SectionCard {
        title: "最近一张原图"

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
        title: "错误/操作日志"
        trailing: IconButton {
            icon.name: "delete"
            text: "清空"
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
