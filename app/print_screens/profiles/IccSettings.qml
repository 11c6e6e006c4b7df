import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// Who manages a profile's colours: the driver, or the booth with the file of the printer's paper.
PlainCard {
    id: card

    required property PrinterProfileEditorModel model

    padding: 16
    spacing: 8

    RowLayout {
        spacing: 8

        Icon {
            name: "palette"
            color: Theme.brand
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Strong
            text: Texts.get("icc_title")
        }
        AppButton {
            objectName: "iccSteps"
            kind: AppButton.Plain
            text: Texts.get("icc_steps")
            onClicked: steps.open()
        }
    }
    AppText {
        role: AppText.Small
        text: Texts.get("icc_manager")
    }
    DropDown {
        objectName: "iccManager"
        Layout.fillWidth: true
        enabled: !card.model.importing
        model: [Texts.get("icc_by_driver"), Texts.get("icc_by_booth")]
        currentIndex: card.model.iccEnabled ? 1 : 0
        onActivated: index => card.model.iccEnabled = index === 1
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Secondary
        text: card.model.iccFile ? card.model.iccName : Texts.get("icc_none")
        elide: Text.ElideMiddle
    }
    WrappingRow {
        AppButton {
            objectName: "importIcc"
            kind: AppButton.Outlined
            busy: card.model.importing
            icon.name: "file"
            text: card.model.importing ? Texts.get("icc_importing") : card.model.iccFile ? Texts.get("icc_replace") : Texts.get("icc_import")
            onClicked: files.ask()
        }
        AppButton {
            objectName: "removeIcc"
            visible: card.model.iccFile !== ""
            enabled: !card.model.importing
            kind: AppButton.Plain
            text: Texts.get("icc_remove")
            onClicked: card.model.removeIcc()
        }
    }
    AppText {
        visible: card.model.iccEnabled
        role: AppText.Small
        text: Texts.get("icc_intent")
    }
    DropDown {
        readonly property var intents: [1, 0]

        objectName: "iccIntent"
        Layout.fillWidth: true
        visible: card.model.iccEnabled
        model: [Texts.get("icc_relative"), Texts.get("icc_perceptual")]
        currentIndex: intents.indexOf(card.model.iccIntent)
        onActivated: index => card.model.iccIntent = intents[index]
    }
    AppText {
        Layout.fillWidth: true
        visible: card.model.iccEnabled
        role: AppText.Small
        text: Texts.get("icc_driver_hint")
        wrapMode: Text.Wrap
    }
    FileChooser {
        id: files

        title: Texts.get("icc_import")
        wanted: FileChooserModel.File
        endings: ["icc", "icm"]
        onChosen: paths => card.model.importIcc(paths[0])
    }
    Dialog {
        id: steps

        widest: 588
        height: Math.min(640, room.height)

        contentItem: ColumnLayout {
            spacing: 16

            AppText {
                role: AppText.Section
                text: Texts.get("icc_steps_title")
            }
            PageColumn {
                id: column

                Layout.fillWidth: true
                Layout.fillHeight: true
                clip: true

                Repeater {
                    model: 6
                    delegate: Column {
                        required property int index

                        width: column.width - 12
                        spacing: 4

                        AppText {
                            width: parent.width
                            role: AppText.Strong
                            text: Texts.get("icc_step_" + (parent.index + 1))
                            wrapMode: Text.Wrap
                        }
                        AppText {
                            width: parent.width
                            role: AppText.Secondary
                            text: Texts.get("icc_step_" + (parent.index + 1) + "_text")
                            wrapMode: Text.Wrap
                        }
                    }
                }
            }
            AppButton {
                Layout.alignment: Qt.AlignRight
                text: Texts.get("icc_understood")
                onClicked: steps.close()
            }
        }
    }
}
