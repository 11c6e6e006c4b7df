import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.ConsoleScreens
import Kiosk.Ui

// What the booth is doing, line by line as it happens.
ColumnLayout {
    id: page

    required property RunningLogModel model
    property bool following: true // the newest line stays in sight

    readonly property var inks: [Theme.textSecondary, Theme.success, Theme.warning, Theme.danger]

    spacing: Theme.gap

    PageHeader {
        title: Texts.get("settings_logs")
        subtitle: "RUNNING LOGS"
        leading: BackButton {
            onClicked: page.model.back()
        }

        AppButton {
            objectName: "sendLog"
            icon.name: "headset"
            text: Texts.get("log_feedback")
            onClicked: page.model.openFeedback()
        }
        HeaderChip {
            text: Texts.get("log_count", {
                count: page.model.count
            })
        }
    }
    WrappingRow {
        InputField {
            id: filter

            objectName: "logFilter"
            width: Math.min(320, parent.width)
            placeholder: Texts.get("log_filter")
            icon: "magnify"
            input.rightPadding: 44
            onEdited: text => page.model.filter = text

            IconButton {
                objectName: "clearLogFilter"
                anchors.right: parent.right
                visible: filter.text !== ""
                icon.name: "close"
                text: Texts.get("log_filter_clear")
                onClicked: {
                    filter.text = "";
                    page.model.filter = "";
                }
            }
        }
        AppButton {
            objectName: "followLog"
            kind: AppButton.Outlined
            ink: page.following ? Theme.brand : Theme.text
            icon.name: page.following ? "pause" : "play"
            text: page.following ? Texts.get("log_pause") : Texts.get("log_follow")
            onClicked: page.following = !page.following
        }
        AppButton {
            objectName: "copyLog"
            kind: AppButton.Outlined
            icon.name: "content-copy"
            text: Texts.get("log_copy")
            onClicked: page.model.copyAll()
        }
        AppButton {
            objectName: "showLogFile"
            kind: AppButton.Outlined
            icon.name: "folder-outline"
            text: Texts.get("log_file")
            onClicked: page.model.showFile()
        }
        AppButton {
            objectName: "clearLog"
            kind: AppButton.Outlined
            danger: true
            icon.name: "delete"
            text: Texts.get("log_clear")
            onClicked: clearDialog.open()
        }
    }
    Rectangle {
        Layout.fillWidth: true
        Layout.fillHeight: true
        radius: Theme.cardRadius
        color: Theme.surface
        border.color: Theme.outline

        ListView {
            id: lines

            function follow() {
                if (page.following)
                    positionViewAtEnd();
            }

            objectName: "logLines"
            anchors.fill: parent
            anchors.margins: 12
            clip: true
            reuseItems: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: page.model
            onHeightChanged: follow()
            delegate: Text {
                required property string line
                required property int tone

                width: lines.width - 16
                text: line
                textFormat: Text.PlainText
                wrapMode: Text.WrapAnywhere
                font.family: "monospace"
                font.pixelSize: 12
                lineHeightMode: Text.FixedHeight
                lineHeight: 1.5 * font.pixelSize
                color: page.inks[tone]
            }

            Connections {
                target: page.model

                function onChanged() {
                    lines.follow();
                }
            }
        }
        AppText {
            objectName: "noLog"
            anchors.centerIn: parent
            visible: page.model.count === 0
            role: AppText.Secondary
            text: Texts.get("log_empty")
        }
    }
    ConfirmDialog {
        id: clearDialog

        danger: true
        title: Texts.get("log_clear_title")
        message: Texts.get("log_clear_question")
        confirmLabel: Texts.get("log_clear")
        onConfirmed: page.model.clear()
    }
}
