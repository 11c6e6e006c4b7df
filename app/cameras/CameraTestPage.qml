import QtQuick
import QtQuick.Layouts
import Kiosk.Cameras
import Kiosk.Ui

// Tries a camera without a guest.
Rectangle {
    id: page

    required property CameraTestModel model

    color: Theme.page

    ColumnLayout {
        anchors.fill: parent
        spacing: 16

        PageHeader {
            Layout.fillWidth: true
            title: Texts.get("camera_test_title")

            IconButton {
                objectName: "refreshCameras"
                icon.name: "refresh"
                text: Texts.get("camera_test_refresh")
                onClicked: page.model.refresh()
            }
        }
        RowLayout {
            spacing: 16

            ColumnLayout {
                Layout.fillWidth: true
                Layout.fillHeight: true
                Layout.preferredWidth: 3
                spacing: 12

                CameraTestPicture {
                    Layout.fillWidth: true
                    Layout.fillHeight: true
                    model: page.model
                }
                CameraTestToolbar {
                    Layout.fillWidth: true
                    model: page.model
                }
            }
            CameraTestReport {
                Layout.fillWidth: true
                Layout.fillHeight: true
                Layout.preferredWidth: 2
                model: page.model
            }
        }
    }
}
