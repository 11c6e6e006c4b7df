import QtQuick
import QtQuick.Layouts
import Kiosk.ConsoleScreens
import Kiosk.Ui

// Adds a Canon body on the Wi-Fi by its address, and says how it gets one.
SectionCard {
    id: form

    required property WifiCameraModel model

    signal refreshAsked

    function add() {
        model.add(address.text, port.text);
    }

    icon: "access-point-network"
    title: Texts.get("wifi_camera_title")
    subtitle: Texts.get("wifi_camera_subtitle")

    Rectangle {
        Layout.fillWidth: true
        implicitHeight: help.implicitHeight + 24
        radius: Theme.cardRadius
        color: Theme.page

        Column {
            id: help

            anchors.fill: parent
            anchors.margins: 12
            spacing: 6

            AppText {
                role: AppText.Label
                text: Texts.get("wifi_camera_help")
            }
            Repeater {
                model: 5

                AppText {
                    required property int index

                    width: help.width
                    role: AppText.Secondary
                    text: Texts.get("wifi_camera_help_" + (index + 1))
                    color: index === 4 ? Theme.brandDark : Theme.textSecondary
                    wrapMode: Text.Wrap
                }
            }
        }
    }
    RowLayout {
        spacing: 12

        InputField {
            id: address

            objectName: "wifiAddress"
            Layout.fillWidth: true
            Layout.preferredWidth: 400
            icon: "access-point"
            label: Texts.get("wifi_camera_address")
            placeholder: Texts.get("wifi_camera_address_hint", {
                address: form.model.sampleAddress
            })
            text: form.model.sampleAddress
            onAccepted: form.add()
        }
        InputField {
            id: port

            objectName: "wifiPort"
            Layout.fillWidth: true
            Layout.preferredWidth: 200
            icon: "numeric"
            label: Texts.get("wifi_camera_port")
            inputMethodHints: Qt.ImhDigitsOnly
            text: form.model.usualPort
            onAccepted: form.add()
        }
    }
    RowLayout {
        spacing: 12

        AppButton {
            objectName: "wifiAdd"
            Layout.fillWidth: true
            Layout.preferredWidth: 300
            icon.name: "wifi"
            text: Texts.get(form.model.connecting ? "wifi_camera_connecting" : "wifi_camera_add")
            enabled: !form.model.connecting
            onClicked: form.add()
        }
        AppButton {
            objectName: "wifiRefresh"
            Layout.fillWidth: true
            Layout.preferredWidth: 300
            kind: AppButton.Outlined
            icon.name: "refresh"
            text: Texts.get("wifi_camera_refresh")
            onClicked: form.refreshAsked()
        }
    }
    Rectangle {
        Layout.fillWidth: true
        visible: form.model.status !== ""
        implicitHeight: status.implicitHeight + 24
        radius: Theme.cardRadius
        color: form.model.outcome === WifiCameraModel.Added ? Theme.successTint : form.model.outcome === WifiCameraModel.Failed ? Theme.brandTint : Theme.page

        AppText {
            id: status

            objectName: "wifiStatus"
            anchors.fill: parent
            anchors.margins: 12
            role: AppText.Label
            text: form.model.status
            wrapMode: Text.Wrap
        }
    }
}
