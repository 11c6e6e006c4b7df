import QtQuick
import Kiosk.Cloud
import Kiosk.Ui

// Stands in place of all pages until somebody has signed in on this booth.
Rectangle {
    id: page

    required property EntryModel model

    signal minimize
    signal exit

    readonly property bool wide: width >= 980

    color: Theme.page

    MouseArea {
        anchors.fill: parent // nothing below it is meant
    }
    BusySpinner {
        anchors.centerIn: parent
        visible: page.model.state === EntryModel.Loading && !patience.running
    }
    Timer {
        id: patience

        running: true
        interval: 300
    }
    Column {
        anchors.centerIn: parent
        visible: page.model.state === EntryModel.Failed
        spacing: 16

        AppText {
            anchors.horizontalCenter: parent.horizontalCenter
            role: AppText.Section
            text: Texts.get("entry_failed")
        }
        AppButton {
            objectName: "entryRetry"
            anchors.horizontalCenter: parent.horizontalCenter
            text: Texts.get("action_retry")
            onClicked: page.model.load()
        }
    }
    Loader {
        anchors.fill: parent
        active: page.model.state === EntryModel.SignIn
        sourceComponent: Flickable {
            id: view

            readonly property real edge: page.wide ? 56 : 24

            contentHeight: Math.max(height, content.height + 64)
            boundsBehavior: Flickable.StopAtBounds

            Item {
                id: content

                readonly property real gap: page.wide ? 52 : 28

                width: Math.min(view.width - 2 * view.edge, 1360)
                height: page.wide ? Math.max(hero.height, card.height) : card.height + gap + hero.height
                x: (view.width - width) / 2
                y: (view.contentHeight - height) / 2

                LoginHero {
                    id: hero

                    y: page.wide ? (content.height - height) / 2 : card.height + content.gap
                    width: page.wide ? content.width - card.width - content.gap : content.width
                    compact: !page.wide
                    picture: page.model.picture
                }
                Rectangle {
                    id: card

                    x: page.wide ? content.width - width : (content.width - width) / 2
                    y: page.wide ? (content.height - height) / 2 : 0
                    width: Math.min(470, content.width)
                    height: form.implicitHeight + 56
                    radius: 22
                    color: Theme.surface
                    border.color: Theme.outline

                    LoginPanel {
                        id: form

                        x: 32
                        y: 30
                        width: parent.width - 64
                        model: page.model.login
                    }
                }
            }
        }
    }
    Rectangle {
        anchors.right: parent.right
        anchors.top: parent.top
        anchors.rightMargin: 14
        anchors.topMargin: 10
        width: buttons.width
        height: buttons.height
        radius: 14
        color: Theme.surface
        border.color: Theme.outline

        Row {
            id: buttons

            IconButton {
                objectName: "entryMinimize"
                icon.name: "window-minimize"
                text: Texts.get("window_minimize")
                onClicked: page.minimize()
            }
            IconButton {
                objectName: "entryExit"
                icon.name: "close"
                text: Texts.get("exit_title")
                onClicked: page.exit()
            }
        }
    }
}
