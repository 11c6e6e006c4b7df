import QtQuick
import Kiosk.Shell

// Everything in the booth's window: the open page, and what lies around and above all pages.
Rectangle {
    id: root

    required property RootView view

    color: "#F6F8F2"

    PageStack {
        id: pages

        anchors.fill: parent
        Component.onCompleted: root.view.showPages(pages)
    }
    Shortcut {
        sequence: "F11"
        autoRepeat: false
        onActivated: root.view.toggleWindow()
    }
}
