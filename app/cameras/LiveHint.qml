import QtQuick
import Kiosk.Ui

// What a live view tells while it has no picture. A moment without one, as between two pages, tells nothing.
Column {
    id: hint

    property bool busy: false
    property string icon
    property color iconColor: Theme.guestHint
    property string title
    property string detail

    objectName: "liveHint"
    anchors.centerIn: parent
    width: parent.width - 32
    spacing: 10
    opacity: 0

    SequentialAnimation {
        running: hint.visible

        PropertyAction {
            target: hint
            property: "opacity"
            value: 0
        }
        PauseAnimation {
            duration: 200
        }
        NumberAnimation {
            target: hint
            property: "opacity"
            to: 1
            duration: 120
        }
    }

    BusySpinner {
        anchors.horizontalCenter: parent.horizontalCenter
        visible: hint.busy
        size: 32
        color: Theme.guestHint
    }
    Icon {
        anchors.horizontalCenter: parent.horizontalCenter
        visible: name !== ""
        name: hint.icon
        size: 44
        color: hint.iconColor
    }
    AppText {
        width: parent.width
        text: hint.title
        color: Theme.guestText
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
    }
    AppText {
        width: parent.width
        visible: text !== ""
        role: AppText.Small
        text: hint.detail
        color: Theme.guestHint
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
        maximumLineCount: 3
        elide: Text.ElideRight
    }
}
