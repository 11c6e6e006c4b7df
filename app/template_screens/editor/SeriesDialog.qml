import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// Renames and deletes series, and the groups of the opened one. Their templates always stay.
Dialog {
    id: dialog

    required property EditorLibrary library
    property string series // whose groups are shown; none: the series themselves

    readonly property var entries: series === "" ? library.series : library.series.find(entry => entry.name === series)?.groups ?? []

    function rename(from: string, to: string): void {
        if (series === "")
            library.renameSeries(from, to);
        else
            library.renameGroup(series, from, to);
    }

    onClosed: series = ""

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            IconButton {
                visible: dialog.series !== ""
                icon.name: "arrow-left"
                text: Texts.get("action_back")
                onClicked: dialog.series = ""
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Section
                text: dialog.series === "" ? Texts.get("tpl_manage_series") : Texts.get("tpl_manage_groups_of", {
                    series: dialog.series
                })
                elide: Text.ElideRight
            }
        }
        AppText {
            Layout.fillWidth: true
            Layout.topMargin: 20
            Layout.bottomMargin: 20
            visible: dialog.entries.length === 0
            role: AppText.Secondary
            text: dialog.series === "" ? Texts.get("tpl_no_series") : Texts.get("tpl_no_groups")
            wrapMode: Text.Wrap
        }
        ListView {
            Layout.fillWidth: true
            implicitHeight: Math.min(contentHeight, 320)
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: dialog.entries
            delegate: RowLayout {
                id: row

                required property var modelData

                width: ListView.view.width
                height: 56
                spacing: 0

                ColumnLayout {
                    spacing: 0

                    AppText {
                        Layout.fillWidth: true
                        role: AppText.Label
                        text: row.modelData.name
                        elide: Text.ElideRight
                    }
                    AppText {
                        role: AppText.Small
                        text: Texts.get("tpl_templates", {
                            count: row.modelData.count
                        })
                    }
                }
                IconButton {
                    objectName: "groups-" + row.modelData.name
                    visible: dialog.series === ""
                    icon.name: "folder"
                    text: Texts.get("tpl_manage_groups")
                    onClicked: dialog.series = row.modelData.name
                }
                IconButton {
                    objectName: "rename-" + row.modelData.name
                    icon.name: "pencil"
                    text: dialog.series === "" ? Texts.get("tpl_rename_series") : Texts.get("tpl_rename_group")
                    onClicked: {
                        renaming.from = row.modelData.name;
                        renaming.ask(row.modelData.name);
                    }
                }
                IconButton {
                    objectName: "delete-" + row.modelData.name
                    once: true
                    icon.name: "delete"
                    color: Theme.danger
                    text: dialog.series === "" ? Texts.get("tpl_delete_series") : Texts.get("tpl_delete_group")
                    onClicked: dialog.series === "" ? dialog.library.deleteSeries(row.modelData.name) : dialog.library.deleteGroup(dialog.series, row.modelData.name)
                }
            }
        }
        AppButton {
            objectName: "seriesDone"
            Layout.alignment: Qt.AlignRight
            text: Texts.get("tpl_done")
            onClicked: dialog.close()
        }
    }

    NameDialog {
        id: renaming

        property string from

        title: dialog.series === "" ? Texts.get("tpl_rename_series") : Texts.get("tpl_rename_group")
        onNamed: name => dialog.rename(from, name)
    }
}
