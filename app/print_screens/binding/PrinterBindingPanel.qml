import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// The printers that share a template's prints.
ColumnLayout {
    id: panel

    required property PrinterBindingModel model
    property Component templatePicture: null // shown on the paper for which a profile is set up

    readonly property bool isSaved: String(model.bound) === String(model.saved)
    readonly property bool isNarrow: width < 420

    spacing: 10

    AppText {
        role: AppText.Section
        text: Texts.get("binding_shared_title")
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: Texts.get("binding_rule")
        wrapMode: Text.Wrap
    }
    BusySpinner {
        visible: panel.model.loading
    }
    AppText {
        objectName: "binding-state"
        Layout.fillWidth: true
        role: AppText.Label
        color: panel.isSaved ? Theme.brand : Theme.text
        text: {
            if (!panel.isSaved)
                return Texts.get("binding_unsaved", {
                    bound: panel.model.boundPrinters,
                    saved: panel.model.savedPrinters
                });
            return panel.model.saved.length < 1 ? Texts.get("binding_none") : Texts.get("binding_saved", {
                saved: panel.model.savedPrinters
            });
        }
        wrapMode: Text.Wrap
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: Texts.get("binding_save_hint")
        wrapMode: Text.Wrap
    }
    LayoutRepeater {
        id: bound

        model: panel.model.boundRows
        delegate: GridLayout {
            id: row

            required property var modelData // BindingRow
            required property int index

            columns: panel.isNarrow ? 2 : 3
            columnSpacing: 0
            rowSpacing: 0

            AppText {
                Layout.preferredWidth: 24
                role: AppText.Strong
                text: row.index + 1
            }
            ColumnLayout {
                spacing: 2

                AppText {
                    Layout.fillWidth: true
                    role: AppText.Label
                    text: row.modelData.name
                    elide: Text.ElideRight
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Small
                    text: row.modelData.status
                    elide: Text.ElideRight
                }
            }
            RowLayout {
                Layout.columnSpan: panel.isNarrow ? 2 : 1
                Layout.fillWidth: false
                Layout.alignment: Qt.AlignRight
                spacing: 0

                IconButton {
                    objectName: "edit-bound-printer-" + row.modelData.id
                    enabled: row.modelData.exists
                    icon.name: "tune"
                    text: Texts.get("binding_edit")
                    onClicked: panel.model.edit(row.modelData.id)
                }
                IconButton {
                    objectName: "binding-up-" + row.index
                    enabled: row.index > 0
                    icon.name: "arrow-up"
                    text: Texts.get("binding_up")
                    onClicked: panel.model.move(row.index, -1)
                }
                IconButton {
                    objectName: "binding-down-" + row.index
                    enabled: row.index + 1 < bound.count
                    icon.name: "arrow-down"
                    text: Texts.get("binding_down")
                    onClicked: panel.model.move(row.index, 1)
                }
                IconButton {
                    objectName: "unbind-" + row.index
                    once: true
                    icon.name: "link-variant-off"
                    text: Texts.get("binding_remove")
                    onClicked: panel.model.toggle(row.modelData.id)
                }
            }
        }
    }
    Line {}
    AppButton {
        objectName: "template-create-printer-profile"
        kind: AppButton.Outlined
        icon.name: "plus"
        text: Texts.get("binding_create")
        onClicked: if (!panel.model.create())
            connectFirst.open()
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: panel.model.allRows.length > 0 ? Texts.get("binding_edit_hint") : Texts.get("binding_edit_hint") + Texts.get("binding_create_hint")
        wrapMode: Text.Wrap
    }
    LayoutRepeater {
        model: panel.model.allRows
        delegate: RowLayout {
            id: choice

            required property var modelData // BindingRow
            required property int index

            CheckOption {
                objectName: "bind-" + choice.index
                Layout.preferredWidth: 30
                enabled: choice.modelData.canChange
                checked: panel.model.bound.includes(choice.modelData.id)
                onToggled: {
                    panel.model.toggle(choice.modelData.id);
                    checked = Qt.binding(() => panel.model.bound.includes(choice.modelData.id));
                }
            }
            ColumnLayout {
                spacing: 2

                AppText {
                    Layout.fillWidth: true
                    text: choice.modelData.name
                    elide: Text.ElideRight
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Small
                    text: choice.modelData.details
                    wrapMode: Text.Wrap
                }
            }
            IconButton {
                icon.name: "pencil"
                text: Texts.get("binding_edit_this")
                onClicked: panel.model.edit(choice.modelData.id)
            }
        }
    }
    AppButton {
        objectName: "refreshBinding"
        Layout.alignment: Qt.AlignRight
        kind: AppButton.Plain
        icon.name: "refresh"
        text: Texts.get("binding_refresh")
        onClicked: panel.model.refresh()
    }

    ConfirmDialog {
        id: connectFirst

        title: Texts.get("binding_connect_title")
        message: Texts.get("binding_connect")
        confirmLabel: Texts.get("icc_understood")
    }
    Loader {
        active: panel.model.editor !== null
        sourceComponent: PrinterProfileEditor {
            model: panel.model.editor
            templatePicture: panel.templatePicture
            visible: true
            onClosed: panel.model.closeEditor()
        }
    }
}
