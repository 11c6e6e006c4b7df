import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// The deleted events, each to be restored with a tap.
Dialog {
    id: dialog

    required property var records

    signal restoreAsked(int index)

    widest: 668

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            role: AppText.Section
            text: Texts.get("event_bin_title")
        }
        AppText {
            Layout.fillWidth: true
            visible: dialog.records.length > 0
            role: AppText.Small
            text: Texts.get("event_bin_hint")
            wrapMode: Text.Wrap
        }
        ListView {
            objectName: "recycledEvents"
            Layout.fillWidth: true
            Layout.preferredHeight: 360
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: dialog.records
            delegate: Item {
                id: row

                required property var modelData
                required property int index

                width: ListView.view.width - 16
                height: 64

                Column {
                    anchors.left: parent.left
                    anchors.right: restore.left
                    anchors.rightMargin: 12
                    anchors.verticalCenter: parent.verticalCenter
                    spacing: 2

                    AppText {
                        width: parent.width
                        role: AppText.Label
                        text: row.modelData.name
                        elide: Text.ElideRight
                    }
                    AppText {
                        width: parent.width
                        role: AppText.Small
                        color: row.modelData.problem !== "" ? Theme.danger : Theme.textSecondary
                        text: row.modelData.problem !== "" ? row.modelData.problem : Texts.get(row.modelData.movesFiles ? "event_bin_moved" : "event_bin_kept") + " · " + row.modelData.time
                        elide: Text.ElideRight
                    }
                }
                AppButton {
                    id: restore

                    objectName: "restore-" + row.index
                    anchors.right: parent.right
                    anchors.verticalCenter: parent.verticalCenter
                    visible: row.modelData.problem === ""
                    kind: AppButton.Outlined
                    icon.name: "backup-restore"
                    text: Texts.get("event_restore")
                    onClicked: {
                        dialog.close();
                        dialog.restoreAsked(row.index);
                    }
                }
                Line {
                    anchors.bottom: parent.bottom
                    width: parent.width
                }
            }

            AppText {
                anchors.centerIn: parent
                width: Math.min(parent.width - 40, 420)
                visible: dialog.records.length === 0
                role: AppText.Secondary
                horizontalAlignment: Text.AlignHCenter
                text: Texts.get("event_bin_empty")
                wrapMode: Text.Wrap
            }
        }
        AppButton {
            objectName: "closeBin"
            Layout.alignment: Qt.AlignRight
            kind: AppButton.Plain
            text: Texts.get("action_close")
            onClicked: dialog.close()
        }
    }
}
