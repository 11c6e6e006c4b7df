import QtQuick
import QtQuick.Layouts
import Kiosk.PrintScreens
import Kiosk.TemplateScreens
import Kiosk.Ui

// "/template-editor": the library at the left, the template as it will print in the middle, its properties at the right.
Rectangle {
    id: page

    required property TemplateEditorModel model

    readonly property var printing: model.printing // whose parts have types of another module
    readonly property bool libraryDocks: width >= 1200
    readonly property bool panelDocks: width >= 980
    property bool showsLibrary: true
    property bool showsPanel: true
    property bool showsGrid: true
    property bool showsGuides: true
    property bool snaps: true

    color: Theme.page

    ColumnLayout {
        anchors.fill: parent
        spacing: 0
        visible: page.model.loaded

        EditorTopBar {
            id: topBar

            Layout.fillWidth: true
            model: page.model
            libraryShown: page.libraryDocks && page.showsLibrary
            panelShown: page.panelDocks && page.showsPanel
            gridShown: page.showsGrid
            guidesShown: page.showsGuides
            snapping: page.snaps
            onLibraryAsked: {
                if (page.libraryDocks)
                    page.showsLibrary = !page.showsLibrary;
                else
                    libraryDrawer.opened = true;
            }
            onPanelAsked: {
                if (page.panelDocks)
                    page.showsPanel = !page.showsPanel;
                else
                    panelDrawer.opened = true;
            }
            onGridAsked: page.showsGrid = !page.showsGrid
            onGuidesAsked: page.showsGuides = !page.showsGuides
            onSnapAsked: page.snaps = !page.snaps
        }
        RowLayout {
            spacing: 0

            Item {
                id: libraryDock

                Layout.fillHeight: true
                Layout.preferredWidth: 232
                visible: topBar.libraryShown
            }
            ColumnLayout {
                spacing: 0

                EditorToolbar {
                    Layout.fillWidth: true
                    model: page.model
                }
                CanvasStage {
                    Layout.fillWidth: true
                    Layout.fillHeight: true
                    model: page.model
                    grid: page.showsGrid
                    guides: page.showsGuides
                    snaps: page.snaps
                }
            }
            Item {
                id: panelDock

                Layout.fillHeight: true
                Layout.preferredWidth: 312
                visible: topBar.panelShown
            }
        }
    }
    EditorDrawer {
        id: libraryDrawer

        panelWidth: 260
    }
    EditorDrawer {
        id: panelDrawer

        panelWidth: 320
        atRight: true
    }
    LibraryColumn { // there is one of each, which stays as it is while it is hidden
        parent: page.libraryDocks ? libraryDock : libraryDrawer.place
        anchors.fill: parent
        model: page.model
    }
    EditorSidePanel {
        parent: page.panelDocks ? panelDock : panelDrawer.place
        anchors.fill: parent
        model: page.model
    }
    Connections {
        function onUnsavedChanged() {
            question.open();
        }

        target: page.model
    }
    ConfirmDialog {
        id: question

        danger: true
        title: Texts.get("tpl_unsaved")
        message: Texts.get("tpl_unsaved_hint", {
            names: Array.from(page.model.unsaved, name => "「" + name + "」").join("")
        })
        cancelLabel: Texts.get("tpl_go_on_editing")
        confirmLabel: Texts.get("tpl_leave_without")
        onConfirmed: page.model.leave()
    }
    Loader {
        active: page.printing.test !== null
        sourceComponent: TestPrintDialog {
            model: page.printing.test
            visible: true
            onClosed: page.printing.closeTest()
        }
    }
    Loader {
        active: page.model.slotSearch.editor !== null
        sourceComponent: SlotCutoutDialog {
            model: page.model.slotSearch.editor
            visible: true
            onFinished: apply => page.model.slotSearch.finish(apply)
        }
    }
}
