import QtQuick
import Kiosk.Ui

// Stands behind a route whose page isn't there.
Item {
    id: page

    required property string title
    required property bool broken

    signal closePage(var result)

    Column {
        anchors.centerIn: parent
        spacing: 20

        EmptyStatePanel {
            anchors.horizontalCenter: parent.horizontalCenter
            icon: page.broken ? "alert-circle-outline" : "wrench"
            title: page.title
            message: page.broken ? "这个页面打不开，原因见运行日志。" : "这个页面还没有做好。"
        }
        AppButton {
            objectName: "missingPageBack"
            anchors.horizontalCenter: parent.horizontalCenter
            kind: AppButton.Outlined
            icon.name: "arrow-left"
            text: "返回"
            onClicked: page.closePage(undefined)
        }
    }
}
