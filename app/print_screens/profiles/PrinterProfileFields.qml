import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// A profile's printer, and how it prints there.
ColumnLayout {
    id: fields

    required property PrinterProfileEditorModel model

    spacing: 12

    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: Texts.get("profile_shared_hint")
        wrapMode: Text.Wrap
    }
    NoteBox {
        visible: fields.model.isOffline
        text: Texts.get("profile_offline")
    }
    InputField {
        objectName: "profileName"
        Layout.fillWidth: true
        label: Texts.get("profile_name")
        placeholder: Texts.get("profile_name_example")
        onEdited: text => fields.model.displayName = text
        Component.onCompleted: text = fields.model.displayName
    }
    PlainCard {
        visible: fields.model.isPanorama
        padding: 16
        spacing: 8

        AppText {
            role: AppText.Strong
            text: Texts.get("icc_title")
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("panorama_colours")
            wrapMode: Text.Wrap
        }
    }
    IccSettings {
        visible: !fields.model.isPanorama
        Layout.fillWidth: true
        model: fields.model
    }
    RowLayout {
        spacing: 8

        AppText {
            Layout.fillWidth: true
            role: AppText.Strong
            text: Texts.get("profile_printer")
        }
        AppButton {
            id: driver

            objectName: "printerSettings"
            enabled: fields.model.isReal && !fields.model.isOffline && !fields.model.isPanorama
            kind: AppButton.Outlined
            icon.name: "tune"
            text: Texts.get("driver_title")
            onClicked: fields.model.openSettings()

            Hint {
                visible: driver.hovered
                text: fields.model.isPanorama ? Texts.get("panorama_driver") : Texts.get("driver_hint")
            }
        }
        IconButton {
            objectName: "followSystem"
            enabled: !fields.model.isOffline && !fields.model.isPanorama
            icon.name: "backup-restore"
            text: Texts.get("profile_follow_system")
            onClicked: fields.model.followSystem()
        }
    }
    DropDown {
        objectName: "profilePrinter"
        Layout.fillWidth: true
        model: fields.model.printerNames
        currentIndex: fields.model.printerIndex
        onActivated: index => fields.model.printerIndex = index
    }
    AppText {
        Layout.fillWidth: true
        visible: !fields.model.isPanorama
        role: AppText.Small
        text: fields.model.hasOwnSettings ? Texts.get("profile_source_own") : Texts.get("profile_source_system")
        wrapMode: Text.Wrap
    }
    RowLayout {
        visible: fields.model.isCalibrated

        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("profile_calibrated")
            wrapMode: Text.Wrap
        }
        AppButton {
            kind: AppButton.Plain
            text: Texts.get("profile_uncalibrate")
            onClicked: fields.model.forgetCalibration()
        }
    }
    AppText {
        role: AppText.Strong
        text: Texts.get("profile_paper")
    }
    AppText {
        visible: fields.model.isPanorama
        role: AppText.Label
        text: Texts.get("panorama_paper", {
            paper: fields.model.paperSize.replace("x", "×")
        })
    }
    RowLayout {
        visible: fields.model.isReal && !fields.model.isPanorama
        spacing: 12

        Icon {
            name: fields.model.driverOrientation === 4 ? "crop-landscape" : "crop-portrait"
            color: Theme.brand
        }
        ColumnLayout {
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: {
                    if (fields.model.readingPaper)
                        return Texts.get("paper_reading");
                    return fields.model.driverPaperName ? fields.model.driverPaperName + " · " + Texts.get("orientation_" + fields.model.driverOrientation) : Texts.get("paper_unread");
                }
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: {
                    const size = fields.model.driverPaperMm;
                    if (fields.model.driverPaperName)
                        return Texts.get("paper_follows", {
                            width: size.width.toFixed(1).replace(/\.0$/, ""),
                            height: size.height.toFixed(1).replace(/\.0$/, "")
                        });
                    return fields.model.isOffline ? Texts.get("paper_offline") : Texts.get("paper_choose_in_driver");
                }
                wrapMode: Text.Wrap
            }
            AppText {
                Layout.fillWidth: true
                visible: text !== ""
                role: AppText.Small
                color: Theme.danger
                text: fields.model.paperProblem
                wrapMode: Text.Wrap
            }
        }
        IconButton {
            objectName: "readPaper"
            enabled: !fields.model.readingPaper && !fields.model.isOffline
            icon.name: "refresh"
            text: Texts.get("paper_read_again")
            onClicked: fields.model.readPaper()
        }
    }
    WrappingRow {
        visible: !fields.model.isReal

        OptionSelector {
            objectName: "profilePaper"
            options: ["4x6", "2x6", "5x7", "6x8", "A4", "5x5", "8x10", "Postcard"]
            value: fields.model.paperSize
            onChosen: option => fields.model.paperSize = option
        }
    }
    AppText {
        role: AppText.Strong
        text: fields.model.isReal ? Texts.get("profile_quality_driver") : Texts.get("profile_quality")
    }
    AppText {
        Layout.fillWidth: true
        visible: fields.model.isReal
        role: AppText.Small
        text: Texts.get("profile_quality_hint")
        wrapMode: Text.Wrap
    }
    OptionSelector {
        objectName: "profileQuality"
        visible: !fields.model.isReal
        options: ["Draft", "Normal", "High", "Photo"]
        value: fields.model.quality
        onChosen: option => fields.model.quality = option
    }
    SettingRow {
        label: Texts.get("profile_copies")

        CountStepper {
            objectName: "profileCopies"
            value: fields.model.copies
            onChanged: value => fields.model.copies = value
        }
    }
    SettingRow {
        visible: !fields.model.isReal
        label: Texts.get("profile_colour")

        SettingsSwitch {
            objectName: "profileColour"
            value: fields.model.colorPrint
            onChangeAsked: value => fields.model.colorPrint = value
        }
    }
    SettingRow {
        visible: !fields.model.isReal
        label: Texts.get("profile_duplex")

        SettingsSwitch {
            objectName: "profileDuplex"
            value: fields.model.duplex
            onChangeAsked: value => fields.model.duplex = value
        }
    }
    SettingRow {
        label: Texts.get("profile_rotate")
        subtitle: fields.model.isPanorama ? Texts.get("panorama_rotate") : Texts.get("profile_rotate_hint")

        SettingsSwitch {
            objectName: "profileRotate"
            enabled: !fields.model.isPanorama
            value: fields.model.autoRotate
            onChangeAsked: value => fields.model.autoRotate = value
        }
    }
    SettingRow {
        label: Texts.get("profile_default")

        SettingsSwitch {
            objectName: "profileDefault"
            value: fields.model.isDefault
            onChangeAsked: value => fields.model.isDefault = value
        }
    }
    PanoramaChoice {
        model: fields.model
    }
    SettingRow {
        label: Texts.get("profile_dpi")

        DropDown {
            readonly property var values: [0, 300, 600, 1200]

            objectName: "profileDpi"
            enabled: !fields.model.isPanorama
            implicitWidth: 140
            model: [Texts.get("profile_dpi_default"), "300 dpi", "600 dpi", "1200 dpi"]
            currentIndex: values.indexOf(fields.model.outputDpi)
            onActivated: index => fields.model.outputDpi = values[index]
        }
    }
}
