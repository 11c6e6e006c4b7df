import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// Where the photo lies on its paper: the settings for it, and what they make of the sheet.
GridLayout {
    id: editor

    required property PrinterProfileEditorModel model
    property Component templatePicture: null

    readonly property paperSheet sheet: model.sheet

    function lengths(size): string {
        const length = value => Number(value).toFixed(1).replace(/\.0$/, "");
        return length(size.width) + " × " + length(size.height) + " mm";
    }

    columns: width >= 520 ? 2 : 1
    columnSpacing: 20
    rowSpacing: 16

    ColumnLayout {
        Layout.alignment: Qt.AlignTop
        Layout.preferredWidth: 1
        spacing: 8

        AppText {
            role: AppText.Strong
            text: Texts.get("alignment_title")
        }
        PrintScaleControl {
            value: editor.model.scalePercent
            onChanged: value => editor.model.scalePercent = value
        }
        OffsetRow {
            objectName: "print-profile-offset-x"
            label: Texts.get("offset_x")
            value: editor.model.offsetX
            onChanged: value => editor.model.offsetX = value
        }
        OffsetRow {
            objectName: "print-profile-offset-y"
            label: Texts.get("offset_y")
            value: editor.model.offsetY
            onChanged: value => editor.model.offsetY = value
        }
        AppText {
            Layout.topMargin: 8
            role: AppText.Strong
            text: Texts.get("margins_title")
        }
        AppText {
            role: AppText.Small
            text: Texts.get("margins_unit")
        }
        GridLayout {
            columns: 2
            columnSpacing: 12

            Repeater {
                model: ["top", "bottom", "left", "right"]
                delegate: SyncedTextField {
                    required property string modelData

                    objectName: "print-margin-" + modelData
                    Layout.fillWidth: true
                    implicitWidth: 90
                    label: Texts.get("margin_" + modelData)
                    value: editor.model.margins[modelData]
                    maximumLength: 3
                    inputMethodHints: Qt.ImhDigitsOnly
                    problem: editor.model.isMargin(text) ? "" : Texts.get("margin_range")
                    onEdited: text => editor.model.setMargin(modelData, text)
                }
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: editor.templatePicture ? Texts.get("margins_hint_template") : Texts.get("margins_hint")
            wrapMode: Text.Wrap
        }
    }
    ColumnLayout {
        objectName: "print-layout-live-preview"
        Layout.alignment: Qt.AlignTop
        Layout.preferredWidth: 1
        spacing: 8

        AppText {
            role: AppText.Strong
            text: editor.templatePicture ? Texts.get("paper_layout_template") : Texts.get("paper_layout_title")
        }
        AppText {
            Layout.fillWidth: true
            visible: !editor.sheet.known
            role: AppText.Secondary
            text: Texts.get("layout_unknown")
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            visible: editor.sheet.known
            role: AppText.Secondary
            text: Texts.get("layout_paper", {
                size: editor.lengths(editor.sheet.paper)
            }) + (editor.model.isReal && editor.model.driverPaperName ? "\n" + Texts.get("layout_driver_paper", {
                    name: editor.model.driverPaperName
                }) : "")
        }
        AppText {
            objectName: "print-driver-orientation"
            visible: editor.model.isReal && editor.sheet.known
            role: AppText.Secondary
            text: Texts.get("layout_orientation", {
                orientation: Texts.get("orientation_" + editor.model.driverOrientation)
            })
        }
        PaperPreview {
            Layout.fillWidth: true
            sheet: editor.sheet

            Loader {
                anchors.fill: parent
                sourceComponent: editor.templatePicture
            }
        }
        AppText {
            objectName: "print-available-size"
            Layout.fillWidth: true
            visible: editor.sheet.known
            role: AppText.Small
            text: {
                const area = Texts.get("layout_area", {
                    size: editor.lengths(editor.sheet.printable)
                });
                const photo = Texts.get(editor.templatePicture ? "layout_template" : "layout_photo", {
                    size: editor.lengths(editor.sheet.photo)
                });
                return editor.sheet.marginsFit ? area + "\n" + photo + (editor.sheet.turned ? Texts.get("layout_turned") : "") : area;
            }
            wrapMode: Text.Wrap
        }
        AppText {
            objectName: "print-layout-warning"
            Layout.fillWidth: true
            visible: text !== ""
            role: AppText.Secondary
            color: Theme.brand
            text: {
                if (!editor.model.marginsValid)
                    return Texts.get("margins_invalid");
                if (editor.sheet.known && !editor.sheet.marginsFit)
                    return Texts.get("margins_overflow");
                return editor.sheet.photoLeavesPaper ? Texts.get("photo_leaves_paper") : "";
            }
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: editor.model.isReal ? Texts.get("layout_by_driver") : Texts.get("layout_nominal")
            wrapMode: Text.Wrap
        }
    }
}
