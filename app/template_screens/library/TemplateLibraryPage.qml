import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// "/template-library": all templates of the booth, in series and folders.
Rectangle {
    id: page

    required property TemplateLibraryModel model

    color: Theme.page

    ColumnLayout {
        anchors.fill: parent
        spacing: 8

        LibraryHeader {
            Layout.fillWidth: true
            model: page.model
            onNewAsked: newTemplate.ask("")
        }
        Row {
            spacing: 8

            component Filter: ChoiceChip {
                required property string key

                objectName: "filter-" + key
                selected: page.model.filter === key
                onClicked: page.model.setFilter(key)
            }

            Filter {
                key: "all"
                icon.name: "view-grid"
                text: Texts.get("tpl_all")
            }
            Filter {
                key: "favorites"
                icon.name: "star"
                text: Texts.get("lib_favourites")
            }
            Filter {
                key: "recent"
                icon.name: "clock"
                text: Texts.get("lib_recent")
            }
        }
        ChipRow {
            objectName: "series"
            visible: chips.length > 1 && chips[1].name !== "" // else there are only those without one
            chips: page.model.seriesChips
            value: page.model.series
            all: Texts.get("tpl_all")
            rest: Texts.get("tpl_unsorted")
            onChosen: value => page.model.setSeries(value)
        }
        ChipRow {
            objectName: "folder"
            visible: page.model.series !== "" && page.model.series !== "__none__"
            chips: page.model.folderChips
            value: page.model.folder
            all: Texts.get("lib_all_folders")
            rest: Texts.get("tpl_ungrouped")
            onChosen: value => page.model.setFolder(value)

            TopBarButton {
                objectName: "newGroup"
                anchors.verticalCenter: parent.verticalCenter
                icon.name: "plus"
                text: Texts.get("lib_new_group")
                onClicked: newGroup.ask("")
            }
        }
        ChipRow {
            objectName: "subfolder"
            visible: chips.length > 1
            chips: page.model.subfolderChips
            value: page.model.subfolder
            all: Texts.get("lib_all_subfolders")
            onChosen: value => page.model.setSubfolder(value)
        }
        LibraryGrid {
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: page.model.loaded && page.model.counts.visible > 0
            library: page.model
        }
        Item {
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: page.model.loaded && page.model.counts.visible === 0

            EmptyStatePanel {
                readonly property bool nothing: page.model.counts.all === 0

                objectName: "noTemplates"
                anchors.centerIn: parent
                icon: "view-quilt"
                title: nothing ? Texts.get("lib_none") : page.model.folder !== "" ? Texts.get("lib_none_in_group") : Texts.get("lib_none_in_series")
                actionLabel: nothing ? Texts.get("lib_create_first") : page.model.subfolder !== "" ? Texts.get("lib_whole_folder") : page.model.folder !== "" ? Texts.get("lib_whole_series") : Texts.get("lib_all_series")
                onActionAsked: nothing ? newTemplate.ask("") : page.model.widen()
            }
        }
        Item {
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: !page.model.loaded

            BusySpinner {
                anchors.centerIn: parent
                size: 32
            }
        }
    }
    NameDialog {
        id: newTemplate

        title: Texts.get("lib_new_title")
        message: Texts.get("lib_new_message")
        example: Texts.get("lib_new_example")
        onNamed: name => page.model.create(name)
    }
    NameDialog {
        id: newGroup

        title: Texts.get("lib_new_group_in", {
            series: page.model.series
        })
        example: Texts.get("lib_new_group_example")
        confirmLabel: Texts.get("lib_create")
        onNamed: name => page.model.createGroup(name)
    }
    FolderDialog {
        model: page.model
        visible: page.model.opened.name !== undefined
        onClosed: page.model.openFolder("", "")
    }
    Loader {
        active: page.model.batch !== null
        sourceComponent: BatchImportDialog {
            model: page.model.batch
            visible: true
            onClosed: page.model.closeBatch()
        }
    }
}
