import QtQuick

// Minimise, maximise or restore, and exit: what a title bar would have.
Rectangle {
    id: group

    property bool canMaximize: false

    signal minimize
    signal toggleMaximized
    signal exit

    implicitWidth: row.implicitWidth
    implicitHeight: 30
    radius: Theme.radius
    color: Theme.surface
    border.color: Theme.outline

    component Control: IconButton {
        implicitWidth: 40
        implicitHeight: 30
        inset: 0
    }

    Row {
        id: row

        Control {
            objectName: "windowMinimize"
            icon.name: "window-minimize"
            text: Texts.get("window_minimize")
            onClicked: group.minimize()
        }
        Rectangle {
            width: 1
            height: 30
            color: Theme.outline
        }
        Control {
            objectName: "windowToggle"
            icon.name: group.canMaximize ? "window-maximize" : "window-restore"
            text: group.canMaximize ? Texts.get("window_maximize") : Texts.get("window_restore")
            onClicked: group.toggleMaximized()
        }
        Rectangle {
            width: 1
            height: 30
            color: Theme.outline
        }
        Control {
            objectName: "windowExit"
            icon.name: "close"
            text: Texts.get("exit_title")
            onClicked: group.exit()
        }
    }
}
