import QtQuick
import QtQuick.Layouts
import Kiosk.CameraControl
import Kiosk.ConsoleScreens
import Kiosk.Ui

// The booth's cameras and printers, and one camera with its live picture and settings.
PageColumn {
    id: page

    required property DevicesPageModel model

    signal openRoute(string route, var values)

    readonly property bool isEmpty: model.cameras.length + model.printers.length === 0

    component DeviceGrid: Grid {
        id: grid

        required property var devices
        property string icon
        property string selectedId: "-"

        signal chosen(string id)

        width: parent.width
        columns: Math.max(1, Math.min(3, Math.floor(width / 320)))
        spacing: 16

        Repeater {
            model: grid.devices

            DeviceStatusCard {
                required property var modelData

                objectName: "device-" + modelData.id
                width: (grid.width - (grid.columns - 1) * grid.spacing) / grid.columns
                icon.name: grid.icon
                text: modelData.name
                prefix: modelData.maker
                kind: modelData.kind
                status: modelData.status
                details: modelData.facts
                selected: modelData.id === grid.selectedId
                onClicked: grid.chosen(modelData.id)
            }
        }
    }
    component SectionTitle: RowLayout {
        id: heading

        property string title
        property int count
        property string hint

        width: parent.width
        spacing: 10

        AppText {
            role: AppText.Heading
            text: heading.title
        }
        TagBadge {
            text: Texts.get("devices_count", {
                count: heading.count
            })
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: heading.hint
            elide: Text.ElideRight
        }
    }

    PageHeader {
        title: Texts.get("devices_title")
        subtitle: Texts.get("devices_subtitle")
        leading: BackButton {
            onClicked: page.model.back()
        }

        AppButton {
            objectName: "rescanDevices"
            icon.name: "refresh"
            text: Texts.get("devices_rescan")
            busy: page.model.scanning
            enabled: !page.model.busy
            onClicked: page.model.rescan()
        }
        AppButton {
            objectName: "openHardwareTest"
            kind: AppButton.Outlined
            icon.name: "play"
            text: Texts.get("loop_title")
            onClicked: page.openRoute("/hardware-test", {})
        }
        HeaderChip {
            icon.name: "printer"
            text: page.model.printers.length + " " + Texts.get("devices_printer")
        }
        HeaderChip {
            icon.name: "camera"
            text: page.model.cameras.length + " " + Texts.get("devices_camera")
        }
    }
    Item {
        width: parent.width
        height: 240
        visible: page.isEmpty && page.model.scanning

        BusySpinner {
            anchors.centerIn: parent
            size: 48
        }
    }
    EmptyStatePanel {
        objectName: "scanFailed"
        anchors.horizontalCenter: parent.horizontalCenter
        visible: page.isEmpty && page.model.scanError !== ""
        icon: "alert-circle-outline"
        title: Texts.get("devices_scan_failed")
        message: page.model.scanError
        actionLabel: Texts.get("action_retry")
        onActionAsked: page.model.rescan()
    }
    Column {
        width: parent.width
        visible: !page.isEmpty || (!page.model.scanning && page.model.scanError === "")
        spacing: 16

        SectionTitle {
            title: Texts.get("devices_camera")
            count: page.model.cameras.length
            hint: Texts.get("devices_choose")
        }
        DeviceGrid {
            devices: page.model.cameras
            icon: "camera"
            selectedId: page.model.cameraId
            enabled: !page.model.busy
            onChosen: id => page.model.select(id)
        }
        EmptyStatePanel {
            anchors.horizontalCenter: parent.horizontalCenter
            visible: page.model.cameras.length === 0
            icon: "camera-off"
            title: Texts.get("devices_disconnected")
            message: Texts.get("devices_disconnected_en")
        }
        Grid {
            id: camera

            readonly property real pictureWidth: columns === 2 ? 0.6 * (width - spacing) : width

            width: parent.width
            visible: page.model.cameras.length > 0
            columns: width >= 850 ? 2 : 1
            spacing: 16

            LivePictureCard {
                width: camera.pictureWidth
                model: page.model
            }
            Column {
                width: camera.columns === 2 ? camera.width - camera.pictureWidth - camera.spacing : camera.width
                spacing: 16

                SceneSetupCard {
                    width: parent.width
                    connected: page.model.cameraId !== ""
                    busy: page.model.busy || page.model.params.state === DeviceParamsModel.Loading
                    brightened: page.model.brightened
                    canBrighten: page.model.canBrighten
                    status: page.model.status
                    onCalibrate: page.model.calibrate()
                    onBrighten: on => page.model.brighten(on)
                }
                DeviceParamsCard {
                    width: parent.width
                    enabled: !page.model.busy
                    model: page.model.params
                }
            }
        }
        CollapsibleSection {
            objectName: "wifiCameras"
            radius: Theme.cardRadius
            border.color: Theme.outline
            icon: "access-point-network"
            title: Texts.get("wifi_camera_tile")
            subtitle: Texts.get("wifi_camera_tile_hint")

            WifiCameraForm {
                model: page.model.wifi
                onRefreshAsked: page.model.rescan()
            }
        }
        SectionTitle {
            title: Texts.get("devices_printer")
            count: page.model.printers.length
        }
        DeviceGrid {
            enabled: false // there is nothing to choose
            devices: page.model.printers
            icon: "printer"
        }
        EmptyStatePanel {
            anchors.horizontalCenter: parent.horizontalCenter
            visible: page.model.printers.length === 0
            icon: "printer-alert"
            title: Texts.get("devices_disconnected")
            message: Texts.get("devices_disconnected_en")
        }
    }
    CalibrationDialogs {
        calibration: page.model.calibration
    }
}
