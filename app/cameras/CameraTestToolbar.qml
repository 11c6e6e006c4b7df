import QtQuick
import Kiosk.Cameras
import Kiosk.Ui

Flow {
    id: bar

    required property CameraTestModel model

    spacing: 10

    AppText {
        height: 42
        text: bar.model.devices.length > 0 ? "设备: " : "无可用设备"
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
        text: "连接相机"
        enabled: !bar.model.connecting
        onClicked: bar.model.connectCamera()
    }
    AppButton {
        objectName: "startPreview"
        kind: AppButton.Outlined
        text: "启动预览"
        enabled: bar.model.canPreview
        onClicked: bar.model.startPreview()
    }
    AppButton {
        objectName: "stopPreview"
        kind: AppButton.Outlined
        text: "停止预览"
        enabled: bar.model.canPreview
        onClicked: bar.model.stopPreview()
    }
    AppButton {
        objectName: "takePhoto"
        icon.name: "camera"
        text: "拍照"
        enabled: bar.model.canCapture
        onClicked: bar.model.capture()
    }
}
