import QtQuick
import Kiosk.Ui

// Takes the place of a page that is broken.
Item {
    id: page

    required property string route
    required property string title // its key; empty: the operator's menu names the page

    signal closePage(var result)

    Column {
        anchors.centerIn: parent
        spacing: 20

        EmptyStatePanel {
            anchors.horizontalCenter: parent.horizontalCenter
            icon: "alert-circle-outline"
            title: Texts.get(page.title || ConsolePages.named([page.route])[0][2])
            message: Texts.get("page_broken")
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
