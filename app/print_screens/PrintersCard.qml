import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.PrintScreens

// The printers with their state, each with a test page.
Rectangle {
    id: card

    required property PrintCentreViewModel model

    function colourOf(condition: int): color {
        switch (condition) {
        case PrintCentreViewModel.Ready:
            return Theme.success;
        case PrintCentreViewModel.Busy:
            return Theme.brand;
        case PrintCentreViewModel.Failing:
            return Theme.danger;
        }
        return Theme.textMuted;
    }

    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    ColumnLayout {
        anchors.fill: parent
        anchors.margins: 20
        spacing: 12

        AppText {
            role: AppText.Section
            text: Texts.get("print_printers")
        }
        ListView {
            id: list

            Layout.fillWidth: true
            Layout.fillHeight: true
            model: card.model.printers
            spacing: 12
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}

            delegate: Rectangle {
                id: printer

                required property var modelData
                required property int index

                width: list.width
                height: content.implicitHeight + 28
                radius: Theme.radius
                color: Theme.page

                ColumnLayout {
                    id: content

                    anchors.verticalCenter: parent.verticalCenter
                    x: 14
                    width: parent.width - 28
                    spacing: 6

                    RowLayout {
                        spacing: 10

                        AppText {
                            Layout.fillWidth: true
                            role: AppText.Strong
                            text: printer.modelData.name
                            elide: Text.ElideRight
                        }
                        StatusPill {
                            text: printer.modelData.status
                            colour: card.colourOf(printer.modelData.condition)
                        }
                    }
                    AppText {
                        Layout.fillWidth: true
                        role: AppText.Small
                        text: printer.modelData.kind
                        elide: Text.ElideRight
                    }
                    AppButton {
                        objectName: "testPage" + printer.index
                        kind: AppButton.Outlined
                        icon.name: "printer"
                        text: Texts.get("print_test_page")
                        busy: printer.modelData.testing
                        onClicked: card.model.printTestPage(printer.modelData.id)
                    }
                }
            }
        }
    }
}
