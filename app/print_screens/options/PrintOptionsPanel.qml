import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.PrintScreens

// The printer and the profile to print with, the printer's test page, and the latest photo at once.
PlainCard {
    id: panel

    required property PrintOptionsModel model

    signal refreshAsked

    AppText {
        role: AppText.Section
        text: Texts.get("options_printer")
    }
    NoteBox {
        visible: panel.model.problem !== ""
        danger: true
        text: panel.model.problem
    }
    DropDown {
        id: printers

        objectName: "printers"
        Layout.fillWidth: true
        implicitHeight: 68
        visible: count > 0
        model: panel.model.printers
        currentIndex: panel.model.printerIndex
        onActivated: index => panel.model.printerIndex = index

        contentItem: Loader {
            active: printers.currentIndex >= 0
            sourceComponent: PrinterState {
                printer: panel.model.printers[Math.max(0, panel.model.printerIndex)]
            }
        }
        delegate: T.ItemDelegate {
            id: entry

            required property var modelData
            required property int index

            width: ListView.view ? ListView.view.width : 0
            height: 68
            padding: 12
            highlighted: printers.highlightedIndex === index
            contentItem: PrinterState {
                printer: entry.modelData
            }
            background: Rectangle {
                color: entry.highlighted ? Theme.page : "transparent"
            }
        }
    }
    NoteBox {
        visible: printers.count === 0 && panel.model.problem === ""
        text: Texts.get("options_no_printer")
    }
    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Section
            text: Texts.get("options_profile")
        }
        TagBadge {
            visible: profiles.count > 0
            text: Texts.get("options_profile_count", {
                count: profiles.count
            })
        }
    }
    DropDown {
        id: profiles

        component Profile: ColumnLayout {
            id: profile

            required property var row // ProfileRow

            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: profile.row.name
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: profile.row.details
                elide: Text.ElideRight
            }
        }

        objectName: "profiles"
        Layout.fillWidth: true
        implicitHeight: 60
        verticalPadding: 8
        visible: count > 0
        model: panel.model.profiles
        currentIndex: panel.model.profileIndex
        onActivated: index => panel.model.profileIndex = index

        contentItem: Loader {
            id: shown

            readonly property var standard: ({
                    name: Texts.get("options_standard"),
                    details: Texts.get("options_standard_hint")
                })

            sourceComponent: Profile {
                row: panel.model.profiles[panel.model.profileIndex] ?? shown.standard
            }
        }
        delegate: T.ItemDelegate {
            id: choice

            required property var modelData
            required property int index

            width: ListView.view ? ListView.view.width : 0
            height: 60
            padding: 8
            leftPadding: 12
            highlighted: profiles.highlightedIndex === index
            contentItem: Profile {
                row: choice.modelData
            }
            background: Rectangle {
                color: choice.highlighted ? Theme.page : "transparent"
            }
        }
    }
    AppText {
        Layout.fillWidth: true
        visible: profiles.count === 0
        role: AppText.Secondary
        text: Texts.get("options_no_profile")
        wrapMode: Text.Wrap
    }
    SettingRow {
        label: Texts.get("options_copies")

        CountStepper {
            objectName: "copies"
            value: panel.model.copies
            onChanged: value => panel.model.copies = value
        }
    }
    SettingRow {
        label: Texts.get("options_paper")

        OptionSelector {
            objectName: "paper"
            options: ["4x6", "2x6", "5x7", "6x8", "A4"]
            value: panel.model.paperSize
            onChosen: option => panel.model.paperSize = option
        }
    }
    AppText {
        Layout.topMargin: 8
        role: AppText.Section
        text: Texts.get("options_title")
    }
    SettingRow {
        label: Texts.get("options_colour")

        OptionSelector {
            objectName: "colour"
            options: [true, false]
            labels: ({
                    "true": Texts.get("colour_full"),
                    "false": Texts.get("colour_grey")
                })
            value: panel.model.colorPrint
            onChosen: option => panel.model.colorPrint = option
        }
    }
    SettingRow {
        label: Texts.get("options_quality")

        OptionSelector {
            objectName: "quality"
            options: ["Draft", "Normal", "High", "Photo"]
            value: panel.model.quality
            onChosen: option => panel.model.quality = option
        }
    }
    CheckOption {
        objectName: "duplex"
        text: Texts.get("profile_duplex")
        checked: panel.model.duplex
        onToggled: panel.model.duplex = checked
    }
    WrappingRow {
        AppButton {
            objectName: "refreshList"
            kind: AppButton.Outlined
            icon.name: "refresh"
            text: Texts.get("options_refresh")
            onClicked: panel.refreshAsked()
        }
        AppButton {
            objectName: "printTestPage"
            kind: AppButton.Outlined
            enabled: panel.model.printerIndex >= 0 || panel.model.testing
            busy: panel.model.testing
            icon.name: "printer"
            text: Texts.get("print_test_page")
            onClicked: panel.model.printTestPage()
        }
        AppButton {
            objectName: "printNow"
            enabled: panel.model.printerIndex >= 0 || panel.model.submitting
            busy: panel.model.submitting
            icon.name: "printer"
            text: panel.model.submitting ? Texts.get("options_submitting") : Texts.get("options_print_now")
            onClicked: panel.model.printNow()
        }
    }
}
