import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// What guests can do with their finished print; first of all, print it.
ColumnLayout {
    id: panel

    required property int copies
    required property bool submitting
    required property bool canPrint // the printers are known and nothing is being ordered

    signal copiesChosen(int copies)
    signal print
    signal retake
    signal recompose
    signal home

    spacing: 4

    GridLayout {
        columns: panel.width >= 1000 ? 2 : 1
        columnSpacing: 24
        rowSpacing: 14

        CopiesPicker {
            Layout.fillWidth: true
            enabled: panel.canPrint
            copies: panel.copies
            onChosen: copies => panel.copiesChosen(copies)
        }
        AppButton {
            objectName: "printButton"
            Layout.fillWidth: panel.width < 1000
            Layout.preferredWidth: 396
            Layout.fillHeight: true
            implicitHeight: 76
            enabled: panel.canPrint
            font.pixelSize: 26
            icon.name: panel.submitting ? "timer-sand" : "printer"
            text: panel.submitting ? Texts.get("compose_submitting", "正在提交…") : Texts.get("compose_print_count", "打印 {count} 份", {
                count: panel.copies
            })
            onClicked: panel.print()
        }
    }
    Line {
        Layout.fillWidth: true
        Layout.topMargin: 16
    }
    RowLayout {
        enabled: !panel.submitting
        spacing: 4

        GuestAction {
            objectName: "retakeButton"
            icon.name: "camera"
            text: Texts.get("compose_retake", "重拍")
            onClicked: panel.retake()
        }
        GuestAction {
            objectName: "recomposeButton"
            quiet: true
            icon.name: "refresh"
            text: Texts.get("compose_again", "重新合成")
            onClicked: panel.recompose()
        }
        Item {
            Layout.fillWidth: true
        }
        GuestAction {
            objectName: "finishButton"
            quiet: true
            icon.name: "home"
            text: Texts.get("compose_home", "返回欢迎屏")
            onClicked: panel.home()
        }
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
