import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// A paper of any size, in the unit that its maker names.
Dialog {
    id: dialog

    property int dpi: 300
    property size inches

    signal chosen(real width, real height)

    function ask(): void {
        entry.start(inches, dpi);
        fill();
        open();
    }
    function fill(): void {
        widthField.text = entry.widthText;
        heightField.text = entry.heightText;
    }

    contentItem: ColumnLayout {
        spacing: 12

        PaperSizeEntry {
            id: entry
        }
        AppText {
            role: AppText.Section
            text: Texts.get("tpl_custom_paper")
        }
        OptionSelector {
            objectName: "paperUnit"
            options: ["mm", "px", "in"]
            labels: ({
                    mm: Texts.get("tpl_unit_mm"),
                    px: Texts.get("tpl_unit_px"),
                    "in": Texts.get("tpl_unit_in")
                })
            value: entry.unit
            onChosen: unit => {
                entry.chooseUnit(unit);
                dialog.fill();
            }
        }
        RowLayout {
            spacing: 12

            InputField {
                id: widthField

                objectName: "paperWidth"
                Layout.fillWidth: true
                Layout.alignment: Qt.AlignTop
                label: Texts.get("tpl_width")
                problem: entry.widthValid ? "" : Texts.get("tpl_positive")
                inputMethodHints: Qt.ImhFormattedNumbersOnly
                onEdited: text => entry.widthText = text
            }
            InputField {
                id: heightField

                objectName: "paperHeight"
                Layout.fillWidth: true
                Layout.alignment: Qt.AlignTop
                label: Texts.get("tpl_height")
                problem: entry.heightValid ? "" : Texts.get("tpl_positive")
                inputMethodHints: Qt.ImhFormattedNumbersOnly
                onEdited: text => entry.heightText = text
            }
        }
        AppText {
            visible: entry.valid
            role: AppText.Secondary
            text: entry.summary
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("tpl_custom_limits", {
                dpi: dialog.dpi
            })
            wrapMode: Text.Wrap
        }
        AppText {
            visible: entry.valid && !entry.fits
            role: AppText.Small
            color: Theme.danger
            text: Texts.get("tpl_custom_outside")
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
                objectName: "takePaper"
                enabled: entry.valid && entry.fits
                text: Texts.get("action_confirm")
                onClicked: {
                    dialog.close();
                    dialog.chosen(entry.inches.width, entry.inches.height);
                }
            }
        }
    }
}
