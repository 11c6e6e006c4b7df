import QtQuick
import Kiosk.Ui

// Stands behind a route whose page isn't there.
Item {
    id: page

    required property string titleKey
    required property string title
    required property bool broken

    signal closePage(var result)

    Column {
        anchors.centerIn: parent
        spacing: 20

        EmptyStatePanel {
            anchors.horizontalCenter: parent.horizontalCenter
            icon: page.broken ? "alert-circle-outline" : "wrench"
            title: Texts.get(page.titleKey, page.title)
            message: page.broken ? Texts.get("page_broken", "这个页面打不开，原因见运行日志。") : Texts.get("page_missing", "这个页面还没有做好。")
        }
        AppButton {
            objectName: "missingPageBack"
            anchors.horizontalCenter: parent.horizontalCenter
            kind: AppButton.Outlined
            icon.name: "arrow-left"
            text: Texts.get("action_back", "返回")
            onClicked: page.closePage(undefined)
        }
    }
}
