import QtQuick
import QtQuick.Layouts
import Kiosk.EventScreens
import Kiosk.Ui

// The program that retouches photographers' photos, and the two folders in which it meets the booth.
Rectangle {
    id: panel

    required property EventEditorModel model

    implicitHeight: column.implicitHeight + 24
    radius: 10
    color: Theme.page
    border.color: Theme.outline

    component Heading: AppText {
        role: AppText.Small
        font.weight: Font.DemiBold
        color: Theme.text
    }
    component FolderField: ColumnLayout {
        id: field

        required property string label
        required property string hint
        required property string placeholder
        required property string value

        signal edited(string text)

        spacing: 6

        RowLayout {
            spacing: 8

            Heading {
                id: heading

                text: field.label
            }
            AppText {
                Layout.fillWidth: true
                Layout.alignment: Qt.AlignBaseline
                role: AppText.Small
                font.pixelSize: 10
                text: field.hint
                elide: Text.ElideRight
            }
        }
        RowLayout {
            spacing: 8

            SyncedTextField {
                objectName: field.objectName
                Layout.fillWidth: true
                implicitWidth: 100
                placeholder: field.placeholder
                value: field.value
                onEdited: text => field.edited(text)
            }
            AppButton {
                objectName: field.objectName + "Browse"
                implicitHeight: 36
                minimumWidth: 40
                horizontalPadding: 12
                kind: AppButton.Outlined
                ink: Theme.brand
                icon.name: "folder-outline"
                text: Texts.get("photographer_browse")
                onClicked: folders.ask()
            }
        }
        FileChooser {
            id: folders

            title: field.placeholder
            wanted: FileChooserModel.Folder
            onChosen: paths => field.edited(paths[0])
        }
    }

    ColumnLayout {
        id: column

        anchors.fill: parent
        anchors.margins: 12
        spacing: 12

        ColumnLayout {
            spacing: 6

            Heading {
                text: Texts.get("photographer_program")
            }
            RowLayout {
                spacing: 8

                Repeater {
                    model: ["pixelCake", "magicMirror"]

                    delegate: AppButton {
                        required property string modelData
                        readonly property bool selected: panel.model.draft.retouchProgram === modelData

                        objectName: "program-" + modelData
                        font.pixelSize: 12
                        kind: selected ? AppButton.Filled : AppButton.Outlined
                        text: Texts.get("photographer_program_" + modelData)
                        onClicked: panel.model.draft.retouchProgram = modelData
                    }
                }
            }
        }
        FolderField {
            objectName: "toRetouchFolder"
            label: Texts.get("photographer_to_retouch")
            hint: Texts.get("photographer_to_retouch_hint")
            placeholder: Texts.get("photographer_to_retouch_choose")
            value: panel.model.draft.toRetouchFolder
            onEdited: text => panel.model.draft.toRetouchFolder = text
        }
        FolderField {
            objectName: "retouchedFolder"
            label: Texts.get("photographer_retouched")
            hint: Texts.get("photographer_retouched_hint")
            placeholder: Texts.get("photographer_retouched_choose")
            value: panel.model.draft.retouchedFolder
            onEdited: text => panel.model.draft.retouchedFolder = text
        }
        RoundTripStrip {}
        RetouchProbeCard {
            model: panel.model.photographer.probe
            program: panel.model.draft.retouchProgram
        }
    }
}
