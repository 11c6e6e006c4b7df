import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// What the code in a dialog is for, beside the button that closes it.
RowLayout {
    id: heading

    property string icon
    property string title
    property string subtitle
    property int buttonSize: 44

    signal closeAsked

    spacing: 12

    Icon {
        Layout.alignment: Qt.AlignTop
        name: heading.icon
        size: 26
        color: Theme.brand
    }
    Column { // a layout would spread its lines beside the large button
        Layout.fillWidth: true
        Layout.alignment: Qt.AlignTop
        spacing: 2

        AppText {
            objectName: "albumCodeTitle"
            width: parent.width
            role: AppText.Section
            text: heading.title
            maximumLineCount: 2
            elide: Text.ElideRight
            wrapMode: Text.Wrap
        }
        AppText {
            width: parent.width
            role: AppText.Secondary
            text: heading.subtitle
            wrapMode: Text.Wrap
        }
    }
    IconButton {
        objectName: "albumCodeClose"
        Layout.alignment: Qt.AlignTop
        implicitWidth: heading.buttonSize
        implicitHeight: heading.buttonSize
        icon.name: "close"
        text: Texts.get("action_close")
        onClicked: heading.closeAsked()
    }
}
