import QtQuick
import QtQuick.Layouts
import Kiosk.ConsoleScreens
import Kiosk.Ui

// Names the cameras and printers that the booth has at hand.
Dialog {
    id: dialog

    required property DeviceSummary devices

    signal centreAsked

    contentItem: ColumnLayout {
        spacing: 16

        RowLayout {
            spacing: 10

            Icon {
                name: "access-point"
                color: Theme.brand
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Section
                text: Texts.get("devices_status")
            }
            BusySpinner {
                visible: dialog.devices.searching
                size: 20
            }
            IconButton {
                objectName: "rescanDevices"
                enabled: !dialog.devices.searching
                icon.name: "refresh"
                text: Texts.get("devices_refresh")
                onClicked: dialog.devices.rescan()
            }
        }
        DeviceNameList {
            icon: "camera"
            title: Texts.get("devices_camera")
            names: dialog.devices.cameras
            empty: Texts.get("devices_no_camera")
        }
        DeviceNameList {
            icon: "printer"
            title: Texts.get("devices_printer")
            names: dialog.devices.printers
            empty: Texts.get("devices_no_printer")
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                objectName: "closeDevices"
                kind: AppButton.Plain
                text: Texts.get("action_close")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "deviceCentre"
                focus: true
                icon.name: "cellphone-link"
                text: Texts.get("devices_centre")
                onClicked: {
                    dialog.close();
                    dialog.centreAsked();
                }
            }
        }
    }
}
