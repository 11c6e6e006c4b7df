import QtQuick
import Kiosk.Cameras
import Kiosk.Ui

Flow {
    id: bar

    required property CameraTestModel model

    spacing: 10

    AppText {
        height: 42
        text: bar.model.devices.length > 0 ? Texts.get("camera_test_device") : Texts.get("camera_test_no_device")
        verticalAlignment: Text.AlignVCenter
    }
    DropDown {
        objectName: "cameraChoice"
        visible: bar.model.devices.length > 0
        model: bar.model.devices
        textRole: "name"
        valueRole: "id"
        currentIndex: bar.model.selectedIndex
        onActivated: bar.model.selectedId = currentValue
    }
    AppButton {
        objectName: "connectCamera"
        text: Texts.get("camera_test_connect")
        enabled: !bar.model.connecting
        onClicked: bar.model.connectCamera()
    }
    AppButton {
        objectName: "startPreview"
        kind: AppButton.Outlined
        text: Texts.get("camera_test_start")
        enabled: bar.model.canPreview
        onClicked: bar.model.startPreview()
    }
    AppButton {
        objectName: "stopPreview"
        kind: AppButton.Outlined
        text: Texts.get("camera_test_stop")
        enabled: bar.model.canPreview
        onClicked: bar.model.stopPreview()
    }
    AppButton {
        objectName: "takePhoto"
        icon.name: "camera"
        text: Texts.get("camera_test_shoot")
        enabled: bar.model.canCapture
        onClicked: bar.model.capture()
    }
}
