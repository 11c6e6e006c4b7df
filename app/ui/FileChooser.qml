import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// Lets people choose files, a folder, or a name for a new file:
//     FileChooser { id: photos; title: …; wanted: FileChooserModel.Files; endings: ["jpg", "png"]; onChosen: paths => … }
//     AppButton { onClicked: photos.ask() }
Dialog {
    id: dialog

    property string title
    property alias wanted: files.wanted
    property alias endings: files.endings
    property string suggestedName // for a new file
    property string startFolder // where people look first; empty: where they were last

    readonly property bool makesFile: wanted === FileChooserModel.NewFile
    property bool isAnswered: false

    signal chosen(var paths)
    signal cancelled

    function ask() {
        const scripted = files.scriptedAnswer();
        if (scripted.length > 0)
            return chosen(scripted);
        files.fileName = suggestedName;
        isAnswered = false;
        open();
        if (startFolder)
            files.enter(startFolder); // in the place of the folder that it opens with
    }

    widest: 1000
    height: Math.min(760, room.height)
    padding: 0
    closePolicy: Dialog.CloseOnEscape
    onClosed: if (!isAnswered)
        cancelled()

    contentItem: ColumnLayout {
        spacing: 0

        FileChooserModel {
            id: files

            active: dialog.visible
        }
        RowLayout {
            Layout.margins: 20
            Layout.bottomMargin: 12

            AppText {
                Layout.fillWidth: true
                role: AppText.Heading
                text: dialog.title
                elide: Text.ElideRight
            }
            IconButton {
                objectName: "closeFiles"
                icon.name: "close"
                text: Texts.get("action_close")
                onClicked: dialog.close()
            }
        }
        GridLayout {
            readonly property bool wide: dialog.width >= 700

            Layout.leftMargin: 20
            Layout.rightMargin: 20
            columns: wide ? 2 : 1
            columnSpacing: 16

            ListView {
                id: places

                Layout.preferredWidth: parent.wide ? 190 : -1
                Layout.fillWidth: !parent.wide
                Layout.fillHeight: parent.wide
                implicitHeight: 48
                orientation: parent.wide ? ListView.Vertical : ListView.Horizontal
                clip: true
                boundsBehavior: Flickable.StopAtBounds
                model: files.places
                delegate: SidePanelEntry {
                    required property var modelData
                    required property int index

                    objectName: "place-" + index
                    width: places.orientation === ListView.Vertical ? places.width : 150
                    height: 48
                    icon.name: modelData.icon
                    text: modelData.key ? Texts.get(modelData.key) : modelData.name
                    selected: modelData.path === files.folder
                    onClicked: files.enter(modelData.path)
                }

                FlickStop {
                    list: places
                }
            }
            ColumnLayout {
                spacing: 8

                RowLayout {
                    IconButton {
                        objectName: "folderUp"
                        enabled: files.canGoUp
                        icon.name: "arrow-up"
                        text: Texts.get("files_up")
                        onClicked: files.goUp()
                    }
                    AppText {
                        objectName: "folderName"
                        Layout.fillWidth: true
                        role: AppText.Label
                        text: files.folderName
                        elide: Text.ElideMiddle
                    }
                    AppButton {
                        objectName: "chooseAllFiles"
                        visible: dialog.wanted === FileChooserModel.Files
                        enabled: files.hasFiles
                        kind: AppButton.Plain
                        icon.name: "check-all"
                        text: Texts.get("files_all")
                        onClicked: files.chooseAll()
                    }
                }
                FileGrid {
                    id: grid

                    objectName: "files"
                    Layout.fillWidth: true
                    Layout.fillHeight: true
                    model: files
                    delegate: FileTile {
                        width: grid.cellWidth - 12
                        height: grid.cellHeight - 12
                        onClicked: files.tap(index)
                        onPressAndHold: files.chooseTo(index)
                    }

                    EmptyStatePanel {
                        objectName: "noFiles"
                        anchors.centerIn: parent
                        visible: files.count === 0 && !files.reading
                        icon: "folder-outline"
                        title: Texts.get("files_none")
                    }
                }
            }
        }
        Line {}
        RowLayout {
            Layout.margins: 16
            Layout.leftMargin: 20
            Layout.rightMargin: 20
            spacing: 10

            ColumnLayout {
                visible: dialog.makesFile
                spacing: 4

                SyncedTextField {
                    objectName: "fileName"
                    Layout.fillWidth: true
                    value: files.fileName
                    onEdited: text => files.fileName = text
                }
                AppText {
                    role: AppText.Small
                    color: Theme.danger
                    text: files.replaces ? Texts.get("files_taken") : ""
                }
            }
            AppText {
                Layout.fillWidth: true
                visible: !dialog.makesFile
                role: AppText.Secondary
                text: dialog.wanted !== FileChooserModel.Files ? "" : files.answer.length > 0 ? Texts.get("files_chosen", {
                    count: files.answer.length
                }) : Texts.get("files_range")
            }
            AppButton {
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "chooseFiles"
                focus: true
                enabled: files.answer.length > 0
                minimumWidth: 140
                implicitHeight: 48
                danger: files.replaces
                text: files.replaces ? Texts.get("files_replace") : dialog.makesFile ? Texts.get("action_save") : dialog.wanted === FileChooserModel.Folder ? Texts.get("files_folder") : Texts.get("files_choose")
                onClicked: {
                    const paths = files.answer;
                    dialog.isAnswered = true;
                    dialog.close();
                    dialog.chosen(paths);
                }
            }
        }
    }
}
