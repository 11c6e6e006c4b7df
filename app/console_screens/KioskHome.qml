import QtQuick
import Kiosk.Ui

// What guests see between sessions.
Item {
    id: home

    required property bool windowed

    signal start
    signal openConsole
    signal minimize
    signal toggleWindow
    signal exit

    Row {
        anchors.right: parent.right
        anchors.top: parent.top
        anchors.margins: 16
        anchors.rightMargin: 24
        spacing: 10

        IconButton {
            objectName: "consoleSettings"
            icon.name: "settings"
            text: "后台设置"
            onClicked: home.openConsole()
        }
        WindowControls {
            anchors.verticalCenter: parent.verticalCenter
            canMaximize: home.windowed
            onMinimize: home.minimize()
            onToggleMaximized: home.toggleWindow()
            onExit: home.exit()
        }
    }
    Column {
        anchors.centerIn: parent
        spacing: 20

        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            role: AppText.Display
            text: Texts.get("brand_name", "晴岚映像")
        }
        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            role: AppText.Body
            text: Texts.get("layout_slogan", "把这一刻，拍得好看。")
        }
        AppButton {
            objectName: "startSession"
            anchors.horizontalCenter: parent.horizontalCenter
            implicitWidth: 280
            implicitHeight: 72
            font.pixelSize: 22
            icon.name: "camera"
            text: Texts.get("capture_start", "开始拍摄")
            onClicked: home.start()
        }
    }
}
