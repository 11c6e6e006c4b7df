import QtQuick
import Kiosk.Cloud
import Kiosk.Ui
import Kiosk.Shell

// Everything in the booth's window: the open page, and what lies around and above all pages.
Rectangle {
    id: root

    required property RootView view
    required property NoticeService notices
    required property EntryModel entry
    required property UpdateModel updates
    required property AlbumQrModel codes

    color: Theme.page

    Binding {
        target: Texts
        property: "table"
        value: root.view.texts
    }
    LayoutScaler {
        anchors.fill: parent
        portrait: root.view.portrait

        ConsoleFrame {
            id: frame

            anchors.fill: parent
            route: root.view.route
            storeName: root.view.storeName
            bare: root.view.bare
            onNavigate: route => root.view.navigate(route)
            frameless: root.view.frameless
            onLeaveConsole: root.view.leaveConsole()
            onMinimize: root.view.minimize()
            onToggleWindow: root.view.toggleWindow()
            onExit: exitDialog.open()

            PageStack {
                id: pages

                anchors.fill: parent
                Component.onCompleted: root.view.showPages(pages)
            }
        }
        UpdateNotice {
            anchors.fill: parent
            visible: !root.view.forGuests
            model: root.updates
            barBelow: frame.barBelow
        }
        Loader {
            anchors.fill: parent
            active: root.entry.state !== EntryModel.Open
            sourceComponent: EntryPage {
                model: root.entry
                onMinimize: root.view.minimize()
                onExit: exitDialog.open()
            }
        }
    }
    AlbumQrLayer {
        model: root.codes
    }
    NoticeHost {
        parent: root.Window.contentItem
        z: 2000000 // above the dialogs
        service: root.notices
        large: root.view.forGuests
        buttonsAbove: root.view.route === "/kiosk-gallery"
        barBelow: frame.barBelow
    }
    ConfirmDialog {
        id: exitDialog

        property int unsaved: 0

        title: Texts.get("exit_title")
        message: (unsaved > 0 ? Texts.get("exit_unsaved", {
            count: unsaved
        }) + "\n" : "") + Texts.get("exit_question")
        danger: unsaved > 0
        confirmLabel: Texts.get("exit_confirm")
        onAboutToShow: unsaved = root.view.unsaved()
        onConfirmed: root.view.exit()
    }
    Connections {
        target: root.view

        function onExitAsked() {
            exitDialog.open();
        }
    }
}
