import QtQuick
import Kiosk.Ui

// Stands behind a route whose page isn't there.
Item {
    id: page

    required property string route
    required property string title // its key; empty: the operator's menu names the page
    required property bool broken

    signal closePage(var result)

    Column {
        anchors.centerIn: parent
        spacing: 20

        EmptyStatePanel {
            anchors.horizontalCenter: parent.horizontalCenter
            icon: page.broken ? "alert-circle-outline" : "wrench"
            title: Texts.get(page.title || ConsolePages.named([page.route])[0][2])
            message: page.broken ? Texts.get("page_broken") : Texts.get("page_missing")
        }
        AppButton {
            objectName: "missingPageBack"
            anchors.horizontalCenter: parent.horizontalCenter
            kind: AppButton.Outlined
            icon.name: "arrow-left"
            text: Texts.get("action_back")
            onClicked: page.closePage(undefined)
        }
    }
}
