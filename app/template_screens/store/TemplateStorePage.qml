import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// "/cloud-templates": the templates that the maker's cloud has for this booth.
Rectangle {
    id: page

    required property TemplateStoreModel model
    readonly property bool hasList: !model.loading && model.problem === ""

    color: Theme.page

    ColumnLayout {
        anchors.fill: parent
        spacing: 10

        StoreHeader {
            model: page.model
        }
        AppText {
            Layout.fillWidth: true
            Layout.topMargin: 6
            visible: !page.model.ownOnly
            role: AppText.Secondary
            text: Texts.get("store_hint")
            wrapMode: Text.Wrap
        }
        NoteBox {
            Layout.fillWidth: true
            Layout.topMargin: 6
            visible: page.model.ownOnly
            icon: "cloud-check"
            text: Texts.get("store_own_hint")

            AppButton {
                objectName: "showAll"
                Layout.topMargin: -8 // no higher than the words
                Layout.bottomMargin: -8
                kind: AppButton.Plain
                text: Texts.get("store_all")
                onClicked: page.model.ownOnly = false
            }
        }
        ChipRow {
            objectName: "series"
            visible: page.hasList && chips[0].count > 0
            chips: page.model.seriesChips
            value: page.model.series
            all: Texts.get("tpl_all")
            rest: Texts.get("tpl_unsorted")
            count: " ({count})"
            onChosen: value => page.model.setSeries(value)
        }
        ChipRow {
            objectName: "folder"
            visible: page.hasList && page.model.series !== "" && page.model.series !== "__none__"
            chips: page.model.folderChips
            value: page.model.folder
            all: Texts.get("lib_all_folders")
            rest: Texts.get("tpl_ungrouped")
            folderIcon: "folder"
            count: " ({count})"
            onChosen: value => page.model.setFolder(value)
        }
        ChipRow {
            objectName: "subfolder"
            visible: page.hasList && chips.length > 1
            chips: page.model.subfolderChips
            value: page.model.subfolder
            all: Texts.get("lib_all_subfolders")
            count: " ({count})"
            onChosen: value => page.model.setSubfolder(value)
        }
        Item {
            Layout.fillWidth: true
            Layout.fillHeight: true
            Layout.topMargin: 6

            StoreGrid {
                objectName: "cloudTemplates"
                anchors.fill: parent
                visible: page.hasList
                store: page.model
                model: page.model.rows
            }
            BusySpinner {
                anchors.centerIn: parent
                visible: page.model.loading
                size: 32
            }
            EmptyStatePanel {
                objectName: "storeProblem"
                anchors.centerIn: parent
                visible: !page.model.loading && page.model.problem !== ""
                icon: "cloud-outline-off"
                title: Texts.get("store_unreachable")
                message: page.model.problem
            }
            EmptyStatePanel {
                objectName: "storeEmpty"
                anchors.centerIn: parent
                visible: page.hasList && page.model.visible === 0
                icon: page.model.ownOnly ? "cloud-outline" : "store"
                title: Texts.get(page.model.ownOnly ? "store_none_own" : "store_none")
                message: Texts.get(page.model.ownOnly ? "store_none_own_hint" : "store_none_hint")
            }
        }
    }
    StoreFolderDialog {
        store: page.model
        visible: page.model.opened.name !== undefined
        onClosed: page.model.openFolder("", "")
    }
    Loader {
        active: page.model.looked.id !== ""
        sourceComponent: CloudPreviewDialog {
            store: page.model
            visible: true
            onClosed: page.model.look("")
        }
    }
}
