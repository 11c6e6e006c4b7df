import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// One printer profile. Nothing counts before it is saved.
Dialog {
    id: dialog

    required property PrinterProfileEditorModel model
    property Component templatePicture: null // of the template for which it is open

    property int tab: 0

    widest: 668
    x: parent && room.width >= 1100 ? parent.width - width - 24 : parent ? Math.round((parent.width - width) / 2) : 0
    closePolicy: model.saving ? Dialog.NoAutoClose : Dialog.CloseOnEscape

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            ColumnLayout {
                spacing: 2

                AppText {
                    role: AppText.Heading
                    text: Texts.get("profile_edit_title")
                }
                AppText {
                    role: AppText.Small
                    text: Texts.get("profile_edit_hint")
                }
            }
            Item {
                Layout.fillWidth: true
            }
            IconButton {
                objectName: "closeProfile"
                enabled: !dialog.model.saving
                icon.name: "close"
                text: Texts.get("profile_close")
                onClicked: dialog.close()
            }
        }
        TabStrip {
            objectName: "profileTab"
            Layout.fillWidth: true
            tabs: [Texts.get("profile_tab_range"), Texts.get("profile_tab_printer")]
            current: dialog.tab
            onChosen: index => dialog.tab = index
        }
        StackLayout {
            Layout.fillWidth: true
            Layout.preferredHeight: Math.max(180, Math.min(dialog.room.height * 0.62, 440))
            currentIndex: dialog.tab

            PageColumn {
                clip: true

                AppText {
                    width: parent.width - 12
                    visible: dialog.model.isPanorama
                    role: AppText.Secondary
                    text: Texts.get("panorama_range")
                    wrapMode: Text.Wrap
                }
                AppText {
                    visible: text !== ""
                    role: AppText.Secondary
                    text: dialog.model.resolution ? Texts.get("profile_resolution", {
                        resolution: dialog.model.resolution
                    }) : ""
                }
                PaperMarginsEditor {
                    visible: !dialog.model.isPanorama
                    templatePicture: dialog.templatePicture
                    width: parent.width - 12
                    model: dialog.model
                }
            }
            PageColumn {
                clip: true

                PrinterProfileFields {
                    width: parent.width - 12
                    model: dialog.model
                }
            }
        }
        RowLayout {
            spacing: 10

            AppButton {
                objectName: "testProfile"
                enabled: !dialog.model.saving
                busy: dialog.model.testing
                kind: AppButton.Outlined
                icon.name: "printer"
                text: Texts.get("print_test_page")
                onClicked: dialog.model.printTestPage()
            }
            Item {
                Layout.fillWidth: true
            }
            AppButton {
                enabled: !dialog.model.saving
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "saveProfile"
                busy: dialog.model.saving
                icon.name: "check"
                text: dialog.model.saving ? Texts.get("profile_saving") : Texts.get("action_save")
                onClicked: dialog.model.save()
            }
        }
    }

    Loader {
        active: dialog.model.settings !== null
        sourceComponent: PrinterSettingsDialog {
            model: dialog.model.settings
            visible: true
            onClosed: dialog.model.closeSettings()
        }
    }
}
