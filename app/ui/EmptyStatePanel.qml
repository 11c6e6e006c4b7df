import QtQuick

// What a list shows while there is nothing in it.
Column {
    id: panel

    property string icon: "inbox"
    property string title
    property string message
    property string actionLabel

    signal actionAsked

    spacing: 12

    Rectangle {
        anchors.horizontalCenter: parent.horizontalCenter
        width: 88
        height: 88
        radius: 44
        color: Theme.brandTint

        Icon {
            anchors.centerIn: parent
            name: panel.icon
            size: 40
            color: Theme.brand
        }
    }
    AppText {
        anchors.horizontalCenter: parent.horizontalCenter
        role: AppText.Section
        text: panel.title
    }
    AppText {
        anchors.horizontalCenter: parent.horizontalCenter
        width: Math.min(implicitWidth, 360)
        visible: text !== ""
        role: AppText.Secondary
        text: panel.message
        color: Theme.text
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
    }
    AppButton {
        objectName: panel.objectName + "Action"
        anchors.horizontalCenter: parent.horizontalCenter
        visible: text !== ""
        icon.name: "plus"
        text: panel.actionLabel
        onClicked: panel.actionAsked()
    }
}
