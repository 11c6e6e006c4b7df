import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// The latest print, a printer to try it on, and what came of it.
Rectangle {
    id: page

    required property PrintOutputModel model

    color: Theme.page

    PageColumn {
        anchors.fill: parent
        anchors.margins: 32

        Icon {
            anchors.horizontalCenter: parent.horizontalCenter
            name: "check-circle-outline"
            size: 64
            color: Theme.success
        }
        AppText {
            width: parent.width - 12
            role: AppText.Title
            horizontalAlignment: Text.AlignHCenter
            text: Texts.get("output_title")
        }
        BusySpinner {
            anchors.horizontalCenter: parent.horizontalCenter
            visible: !page.model.loaded
        }
        PlainCard {
            width: parent.width - 12
            visible: page.model.loaded

            AppText {
                role: AppText.Section
                text: Texts.get("printer_picker_title")
            }
            DropDown {
                objectName: "outputPrinter"
                Layout.fillWidth: true
                enabled: count > 0
                model: page.model.printers
                currentIndex: page.model.printerIndex
                onActivated: index => page.model.printerIndex = index
            }
        }
        PlainCard {
            width: parent.width - 12
            visible: page.model.loaded

            AppText {
                role: AppText.Section
                text: Texts.get("output_preview")
            }
            PictureView {
                Layout.fillWidth: true
                Layout.preferredHeight: 300
                visible: page.model.hasPicture
                picture: page.model.picture
            }
            AppText {
                Layout.fillWidth: true
                visible: !page.model.hasPicture
                role: AppText.Secondary
                text: Texts.get("output_no_print")
                wrapMode: Text.Wrap
            }
        }
        Rectangle {
            width: parent.width - 12
            implicitHeight: ordered.implicitHeight + 28
            visible: page.model.job !== ""
            radius: Theme.radius
            color: Theme.successTint
            border.color: Theme.success

            RowLayout {
                id: ordered

                x: 14
                y: 14
                width: parent.width - 28
                spacing: 10

                Icon {
                    name: "check-circle-outline"
                    color: Theme.success
                }
                AppText {
                    Layout.fillWidth: true
                    text: Texts.get("output_submitted", {
                        job: page.model.job
                    })
                    wrapMode: Text.Wrap
                }
            }
        }
        NoteBox {
            width: parent.width - 12
            visible: page.model.error !== ""
            danger: true
            text: Texts.get("output_failed", {
                reason: page.model.error
            })
        }
        AppButton {
            objectName: "printOutput"
            width: parent.width - 12
            height: 64
            visible: page.model.loaded && page.model.job === ""
            enabled: page.model.hasPicture
            busy: page.model.printing
            icon.name: "printer"
            text: page.model.printing ? Texts.get("output_printing") : Texts.get("output_print")
            onClicked: page.model.print()
        }
        AppButton {
            objectName: "shootAgain"
            width: parent.width - 12
            height: 48
            kind: AppButton.Outlined
            text: Texts.get("output_again")
            onClicked: page.model.shootAgain()
        }
    }
}
