import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.PrintScreens

// All that a printer's driver can be told.
Dialog {
    id: dialog

    required property PrinterSettingsModel model

    widest: 640
    height: Math.min(720, room.height)
    closePolicy: Dialog.CloseOnEscape

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            ColumnLayout {
                spacing: 4

                AppText {
                    role: AppText.Heading
                    text: Texts.get("driver_title")
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Secondary
                    text: dialog.model.printerName
                    elide: Text.ElideRight
                }
            }
            BusySpinner {
                visible: dialog.model.busy
            }
            IconButton {
                objectName: "closeDriver"
                icon.name: "close"
                text: Texts.get("action_close")
                onClicked: dialog.close()
            }
        }
        TabStrip {
            objectName: "driverGroup"
            Layout.fillWidth: true
            visible: dialog.model.groups.length > 1
            tabs: dialog.model.groups
            current: dialog.model.group
            onChosen: index => dialog.model.group = index
        }
        ListView {
            id: list

            objectName: "driverOptions"
            Layout.fillWidth: true
            Layout.fillHeight: true
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            spacing: 8
            model: dialog.model
            T.ScrollBar.vertical: ScrollHandle {}

            delegate: RowLayout {
                id: option

                required property string name
                required property string label
                required property var labels
                required property int current

                width: list.width - 12
                spacing: 16

                AppText {
                    Layout.fillWidth: true
                    text: option.label
                    wrapMode: Text.Wrap
                }
                DropDown {
                    id: choices

                    objectName: "driver-" + option.name
                    Layout.preferredWidth: Math.min(300, list.width * 0.55)
                    model: option.labels
                    onActivated: index => {
                        dialog.model.choose(option.name, index);
                        currentIndex = Qt.binding(() => option.current); // a choice may be refused
                    }
                    Component.onCompleted: currentIndex = Qt.binding(() => option.current)
                }
            }
            footer: ColumnLayout {
                width: list.width - 12
                spacing: 8

                RowLayout {
                    Layout.topMargin: 8
                    visible: dialog.model.ready

                    AppText {
                        Layout.fillWidth: true
                        text: Texts.get("driver_orientation")
                    }
                    OptionSelector {
                        objectName: "driverOrientation"
                        options: [false, true]
                        labels: ({
                                "false": Texts.get("driver_portrait"),
                                "true": Texts.get("driver_landscape")
                            })
                        value: dialog.model.landscape
                        onChosen: option => dialog.model.setLandscape(option)
                    }
                }
                RowLayout {
                    visible: dialog.model.paperIsTyped
                    spacing: 8

                    AppText {
                        Layout.fillWidth: true
                        role: AppText.Small
                        text: dialog.model.paperLimits
                        wrapMode: Text.Wrap
                    }
                    Repeater {
                        model: ["paperWidth", "paperHeight"]
                        delegate: SyncedTextField {
                            required property string modelData
                            required property int index

                            objectName: modelData
                            implicitWidth: 96
                            value: (index === 0 ? dialog.model.paper.width : dialog.model.paper.height).toFixed(1)
                            inputMethodHints: Qt.ImhFormattedNumbersOnly
                            onEdited: text => dialog.model.typePaper(index, Number(text))
                            onAccepted: dialog.model.useTypedPaper()
                        }
                    }
                }
            }
        }
        NoteBox {
            visible: dialog.model.problem !== ""
            danger: true
            text: dialog.model.problem
        }
        AppText {
            Layout.fillWidth: true
            visible: dialog.model.adjusted !== ""
            role: AppText.Secondary
            text: Texts.get("driver_adjusted", {
                options: dialog.model.adjusted
            })
            wrapMode: Text.Wrap
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "acceptDriver"
                enabled: dialog.model.ready && !dialog.model.busy
                icon.name: "check"
                text: Texts.get("driver_accept")
                onClicked: dialog.model.accept()
            }
        }
    }
}
