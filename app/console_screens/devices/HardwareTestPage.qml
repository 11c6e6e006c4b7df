import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.ConsoleScreens
import Kiosk.Ui

// One press from the shutter to the paper.
PageColumn {
    id: page

    required property HardwareTestModel model

    widest: 840

    PageHeader {
        width: page.width
        title: Texts.get("loop_title")
        leading: RowLayout {
            spacing: 10

            BackButton {
                onClicked: page.model.back()
            }
            Icon {
                name: "camera"
                size: 26
                color: Theme.brand
            }
        }

        AppButton {
            objectName: "detectCameras"
            kind: AppButton.Outlined
            busy: page.model.loading
            icon.name: "refresh"
            text: Texts.get("loop_detect")
            onClicked: page.model.detect()
        }
        HeaderChip {
            icon.name: "check-circle"
            iconColour: Theme.success
            text: Texts.get("loop_real")
        }
    }
    AppButton {
        objectName: "runHardwareTest"
        width: parent.width
        implicitHeight: 56
        font.pixelSize: 16
        busy: page.model.running
        icon.name: "play"
        text: Texts.get(page.model.running ? "loop_busy" : "loop_start")
        onClicked: page.model.run()
    }
    SectionCard {
        visible: page.model.log.length > 0
        icon: "console"
        title: Texts.get("loop_log")
        trailing: AppButton {
            objectName: "clearLoopLog"
            visible: !page.model.running
            kind: AppButton.Plain
            implicitHeight: 44
            text: Texts.get("loop_clear")
            onClicked: page.model.clearLog()
        }

        Flickable {
            id: log

            Layout.fillWidth: true
            implicitHeight: Math.min(steps.implicitHeight, 180)
            contentHeight: steps.implicitHeight
            contentY: Math.max(0, contentHeight - height) // the newest step is in sight
            boundsBehavior: Flickable.StopAtBounds
            clip: true
            T.ScrollBar.vertical: ScrollHandle {}

            ColumnLayout {
                id: steps

                width: log.width - 14 // beside the handle
                spacing: 16

                LayoutRepeater {
                    model: page.model.log

                    LoopStepRow {
                        required property var modelData

                        step: modelData
                    }
                }
            }
        }
    }
    BusySpinner {
        objectName: "searchingTestCameras"
        anchors.horizontalCenter: parent.horizontalCenter
        visible: page.model.loading
        size: 48
    }
    PlainCard {
        visible: !page.model.loading && page.model.cameras.length > 0
        color: Theme.guestPage

        AppText {
            role: AppText.Section
            text: Texts.get("loop_cameras")
            color: Theme.guestText
        }
        LayoutRepeater {
            model: page.model.cameras

            OptionRow {
                required property var modelData // a TestCamera

                objectName: "testCamera-" + modelData.id
                option: modelData
                selected: modelData.id === page.model.selectedId
                onClicked: page.model.selectedId = modelData.id
            }
        }
        AppButton {
            objectName: "openCaptureTest"
            Layout.alignment: Qt.AlignRight
            kind: AppButton.Outlined
            implicitHeight: 44
            enabled: page.model.selectedId !== ""
            icon.name: "arrow-right"
            text: Texts.get("loop_open_capture")
            onClicked: page.model.openCapture()
        }
    }
    EmptyStatePanel {
        objectName: "noTestCamera"
        anchors.horizontalCenter: parent.horizontalCenter
        visible: !page.model.loading && page.model.cameras.length === 0
        icon: page.model.error ? "alert-circle-outline" : "video-off"
        title: Texts.get(page.model.error ? "loop_detect_failed" : "loop_no_camera")
        message: page.model.error || Texts.get("loop_no_camera_hint")
        actionLabel: page.model.error ? Texts.get("action_retry") : ""
        onActionAsked: page.model.detect()
    }
}
