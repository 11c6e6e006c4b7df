import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Beauty

// What the operator has brought in from other programs.
ColumnLayout {
    id: block

    required property FilterTabModel model

    property string file  // that gets a name
    property var leaving: ({}) // the filter that shall be deleted

    Layout.fillWidth: true
    spacing: 8

    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            text: Texts.get("beauty_own_filters")
        }
        AppText {
            role: AppText.Small
            text: Texts.get("beauty_own_count", {
                count: block.model.custom.length
            })
        }
    }
    AppText {
        Layout.fillWidth: true
        visible: block.model.custom.length > 0
        role: AppText.Small
        text: Texts.get("beauty_own_note")
        wrapMode: Text.Wrap
    }
    Grid {
        id: grid

        readonly property int cell: Math.floor((width - 20) / 3)

        Layout.fillWidth: true
        columns: 3
        spacing: 10

        NewFilterTile {
            width: grid.cell
            height: Math.min(120, width / 0.78)
            busy: block.model.importing
            onClicked: chooser.ask()
        }
        Repeater {
            model: block.model.custom

            delegate: OwnFilterTile {
                required property var modelData

                width: grid.cell
                height: Math.min(120, width / 0.78)
                filter: modelData
                selected: filter.id === block.model.chosen
                onClicked: block.model.choose(filter.id)
                onRemoveAsked: {
                    block.leaving = filter;
                    removal.open();
                }
            }
        }
    }

    FileChooser {
        id: chooser

        title: Texts.get("beauty_new_filter")
        endings: block.model.endings
        onChosen: paths => {
            block.file = paths[0];
            name.ask(block.model.nameOf(paths[0]));
        }
    }
    TextEntryDialog {
        id: name

        title: Texts.get("beauty_name_filter")
        hint: Texts.get("beauty_name_filter_hint")
        confirmLabel: Texts.get("action_confirm")
        onEntered: text => block.model.import(block.file, text)
    }
    ConfirmDialog {
        id: removal

        title: Texts.get("beauty_delete_filter", {
            name: block.leaving.name ?? ""
        })
        confirmLabel: Texts.get("beauty_delete")
        danger: true
        onConfirmed: block.model.remove(block.leaving.id)
    }
}
