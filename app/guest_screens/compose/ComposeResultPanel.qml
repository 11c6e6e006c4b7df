import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// What guests can do with their finished print; first of all, print it.
ColumnLayout {
    id: panel

    required property int copies
    required property int mostCopies
    required property bool submitting
    required property string aiStyle // "none", "frames" or what AiStylePicker offers
    required property bool canPrint // the print is whole, the printers are known and nothing is being ordered
    property bool hasCode: false // the photos can be taken along on a phone

    signal copiesChosen(int copies)
    signal print
    signal codeAsked
    signal retake
    signal aiEffect
    signal recompose
    signal home

    Layout.fillHeight: false
    spacing: 4

    GridLayout {
        id: order

        readonly property bool wide: panel.width >= 1000

        columns: wide ? 2 : 1
        columnSpacing: 24
        rowSpacing: 14

        CopiesPicker {
            Layout.fillWidth: true
            enabled: panel.canPrint
            copies: panel.copies
            most: panel.mostCopies
            onChosen: copies => panel.copiesChosen(copies)
        }
        RowLayout {
            Layout.fillWidth: !order.wide
            Layout.preferredWidth: 396
            spacing: 12

            TakeAlong {
                objectName: "printButton"
                enabled: panel.canPrint || panel.submitting
                icon.name: panel.submitting ? "timer-sand" : "printer"
                text: panel.submitting ? Texts.get("compose_submitting") : Texts.get("compose_print_count", {
                    count: panel.copies
                })
                onClicked: panel.print()
            }
            TakeAlong {
                objectName: "digitalButton"
                visible: panel.hasCode
                enabled: !panel.submitting
                kind: AppButton.Outlined
                icon.name: "qrcode"
                text: Texts.get("compose_digital")
                onClicked: panel.codeAsked()
            }
        }
    }
    Line {
        Layout.fillWidth: true
        Layout.topMargin: 16
    }
    WrappingRow {
        id: actions

        enabled: !panel.submitting
        spacing: 4

        GuestAction {
            id: retake

            objectName: "retakeButton"
            icon.name: "camera"
            text: Texts.get("compose_retake")
            onClicked: panel.retake()
        }
        GuestAction {
            id: aiEffect

            objectName: "aiEffectButton"
            icon.name: "auto-fix"
            text: Texts.get("compose_ai_named", {
                style: Texts.get("ai_style_" + (panel.aiStyle === "none" ? "off" : panel.aiStyle))
            })
            onClicked: panel.aiEffect()
        }
        GuestAction {
            id: recompose

            objectName: "recomposeButton"
            quiet: true
            icon.name: "refresh"
            text: Texts.get("compose_again")
            onClicked: panel.recompose()
        }
        Item { // the way home lies apart, if there is room
            width: Math.max(0, actions.width - retake.width - aiEffect.width - recompose.width - home.width - 17)
            height: 1
        }
        GuestAction {
            id: home

            objectName: "finishButton"
            quiet: true
            icon.name: "home"
            text: Texts.get("compose_home")
            onClicked: panel.home()
        }
    }

    component TakeAlong: AppButton { // each half of the row
        Layout.fillWidth: true
        Layout.preferredWidth: 1
        implicitHeight: 56
        horizontalPadding: 8
        font.pixelSize: 18
        font.weight: Font.DemiBold
    }
    component GuestAction: AppButton {
        property bool quiet: false

        implicitHeight: 48
        horizontalPadding: 8
        kind: AppButton.Plain
        font.pixelSize: 17
        ink: quiet ? Theme.textSecondary : Theme.brand
    }
}
