import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// What concerns the whole template: its name and place in the library, files, saving, the history, the view.
Rectangle {
    id: bar

    required property TemplateEditorModel model
    property bool libraryShown
    property bool panelShown
    property bool gridShown
    property bool guidesShown
    property bool snapping
    property real room // its width, as its buttons know it

    signal libraryAsked
    signal panelAsked
    signal gridAsked
    signal guidesAsked
    signal snapAsked

    function save(publishes: bool): void {
        unbound.publishes = publishes;
        if (model.hasPrinter())
            unbound.confirmed();
        else
            unbound.open();
    }

    implicitHeight: column.implicitHeight + 20
    color: Theme.surface

    Binding on room { // later: a layout that is just being made misses what comes and goes in it
        value: bar.width
        delayed: true
    }
    ColumnLayout {
        id: column

        x: 12
        y: 10
        width: parent.width - 24
        spacing: 8

        RowLayout {
            spacing: 10

            IconButton {
                objectName: "backToLibrary"
                icon.name: "arrow-left"
                text: Texts.get("tpl_back")
                onClicked: bar.model.goBack()
            }
            ColumnLayout {
                spacing: 0

                AppText {
                    role: AppText.Small
                    text: Texts.get("tpl_editor")
                }
                TemplateNameField {
                    name: bar.model.design.name ?? ""
                    onRenamed: name => bar.model.setDesign({
                        "name": name
                    })
                }
            }
            Item {
                Layout.fillWidth: true
            }
            AppButton {
                objectName: "delete-template-button"
                visible: bar.room >= 980
                kind: AppButton.Plain
                danger: true
                enabled: bar.model.library.total > 1
                icon.name: "delete"
                text: Texts.get("tpl_delete")
                onClicked: deletion.ask()
            }
            IconButton {
                objectName: "delete-template-icon"
                visible: bar.room < 980
                enabled: bar.model.library.total > 1
                icon.name: "delete"
                color: Theme.danger
                text: Texts.get("tpl_delete")
                onClicked: deletion.ask()
            }
            FileMenu {
                model: bar.model
                onDeleteAsked: deletion.ask()
            }
            AppButton {
                objectName: "publishTemplate"
                visible: bar.room >= 700
                kind: AppButton.Outlined
                enabled: !bar.model.saving
                busy: bar.model.publishing
                icon.name: "cloud-upload"
                text: busy ? Texts.get("tpl_publishing") : Texts.get("tpl_publish")
                onClicked: bar.save(true)
            }
            AppButton {
                objectName: "saveTemplate"
                enabled: !bar.model.publishing
                busy: bar.model.saving
                icon.name: "content-save"
                text: bar.model.saving ? Texts.get("tpl_saving") : Texts.get("tpl_save")
                onClicked: bar.save(false)
            }
        }
        TopBarStrip {
            Layout.fillWidth: true
            implicitHeight: 44

            TopBarButton {
                objectName: "toggleLibrary"
                icon.name: "view-list"
                text: Texts.get("tpl_library")
                selected: bar.libraryShown
                onClicked: bar.libraryAsked()
            }
            TopBarButton {
                objectName: "togglePanel"
                icon.name: "tune"
                text: Texts.get("tpl_properties")
                selected: bar.panelShown
                onClicked: bar.panelAsked()
            }
            TopBarButton {
                objectName: "undo"
                icon.name: "undo"
                text: Texts.get("tpl_undo")
                enabled: bar.model.canUndo
                onClicked: bar.model.undo()
            }
            TopBarButton {
                objectName: "redo"
                icon.name: "redo"
                text: Texts.get("tpl_redo")
                enabled: bar.model.canRedo
                onClicked: bar.model.redo()
            }
            TopBarButton {
                objectName: "toggleGrid"
                icon.name: "grid"
                text: Texts.get("tpl_grid")
                selected: bar.gridShown
                onClicked: bar.gridAsked()
            }
            TopBarButton {
                objectName: "toggleGuides"
                icon.name: "plus"
                text: Texts.get("tpl_guides")
                selected: bar.guidesShown
                onClicked: bar.guidesAsked()
            }
            TopBarButton {
                icon.name: "magnet"
                text: Texts.get("tpl_snap")
                selected: bar.snapping
                onClicked: bar.snapAsked()
            }
            TopBarButton {
                id: series

                readonly property string name: (bar.model.design.series ?? "").trim()

                objectName: "chooseSeries"
                chooses: true
                widestText: 110
                icon.name: "tag"
                text: name || Texts.get("tpl_unsorted")
                onClicked: seriesPicker.ask()
            }
            TopBarButton {
                readonly property string name: (bar.model.design.group ?? "").trim()

                objectName: "chooseGroup"
                chooses: true
                widestText: 110
                icon.name: "folder"
                text: name || Texts.get("tpl_ungrouped")
                enabled: series.name !== ""
                onClicked: groupPicker.ask()
            }
            TopBarButton {
                visible: bar.room < 700
                once: true
                enabled: !bar.model.saving && !bar.model.publishing
                icon.name: "cloud-upload"
                text: Texts.get("tpl_publish")
                onClicked: bar.save(true)
            }
        }
    }
    Line {
        anchors.bottom: parent.bottom
    }
    NamePicker {
        id: seriesPicker

        current: series.name
        names: bar.model.library.series.map(series => series.name)
        hint: Texts.get("tpl_series_hint")
        none: Texts.get("tpl_unsorted")
        newName: "tpl_new_series"
        onChosen: name => bar.model.library.chooseSeries(name)
    }
    NamePicker {
        id: groupPicker

        caption: Texts.get("tpl_series_is", {
            series: series.name
        })
        current: (bar.model.design.group ?? "").trim()
        names: (bar.model.library.series.find(entry => entry.name === series.name)?.groups ?? []).map(group => group.name)
        hint: Texts.get("tpl_group_hint")
        none: Texts.get("tpl_ungrouped")
        newName: "tpl_new_group"
        onChosen: name => bar.model.library.chooseGroup(name)
    }
    ConfirmDialog {
        id: unbound

        property bool publishes: false

        title: Texts.get("tpl_unbound")
        message: Texts.get("tpl_unbound_hint")
        cancelLabel: Texts.get("tpl_not_yet")
        confirmLabel: Texts.get("tpl_save_anyway")
        onConfirmed: {
            if (publishes && !bar.model.mayPublish())
                cloudOff.open();
            else
                bar.model.save(publishes);
        }
    }
    ConfirmDialog {
        id: cloudOff

        title: Texts.get("tpl_cloud_off")
        message: Texts.get("tpl_cloud_off_hint")
        cancelLabel: ""
        confirmLabel: Texts.get("tpl_understood")
    }
    ConfirmDialog {
        id: deletion

        function ask(): void {
            if (bar.model.library.mayDelete())
                open();
        }

        danger: true
        title: Texts.get("tpl_delete_ask")
        message: Texts.get("tpl_delete_hint", {
            name: bar.model.design.name ?? ""
        })
        confirmLabel: Texts.get("tpl_delete_done")
        onConfirmed: bar.model.library.deleteCurrent()
    }
}
