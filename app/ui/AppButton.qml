import QtQuick
import QtQuick.Templates as T

// The button of all pages, as wide as its text needs. `icon.name` is an icon in front of the text; a busy button shows
// it and takes no clicks.
T.Button {
    id: control

    enum Kind { Filled, Outlined, Plain }

    property int kind: AppButton.Filled
    property bool danger: false
    property bool busy: false
    property bool once: true // two quick taps are one; where people tap on and on, as at +, they are two
    property int minimumWidth: kind === AppButton.Plain ? 40 : 96

    readonly property color accent: danger ? Theme.danger : Theme.brand
    property color edge: danger ? Theme.danger : Theme.outline // of an outlined one
    readonly property bool off: kind === AppButton.Filled && !enabled // grey, so that it can still be read
    property color ink: off ? Theme.textSecondary : kind === AppButton.Filled ? Theme.brandText : kind === AppButton.Plain || danger ? accent : Theme.text

    implicitWidth: Math.max(minimumWidth, implicitContentWidth + leftPadding + rightPadding)
    implicitHeight: Math.max(42, implicitContentHeight + topPadding + bottomPadding)
    horizontalPadding: kind === AppButton.Plain ? 12 : 18
    verticalPadding: 8
    font.pixelSize: 14
    font.weight: Font.Medium
    opacity: enabled || off ? 1 : 0.45
    focusPolicy: Qt.StrongFocus
    Keys.onSpacePressed: event => event.accepted = busy

    contentItem: Item {
        implicitWidth: row.implicitWidth
        implicitHeight: row.implicitHeight

        Row {
            id: row

            anchors.centerIn: parent
            spacing: 8

            BusySpinner {
                anchors.verticalCenter: parent.verticalCenter
                visible: control.busy
                size: control.font.pixelSize + 2
                color: control.ink
            }
            Icon {
                anchors.verticalCenter: parent.verticalCenter
                visible: control.icon.name !== "" && !control.busy
                name: control.icon.name
                size: control.font.pixelSize + 4
                color: control.ink
            }
            Text {
                anchors.verticalCenter: parent.verticalCenter
                visible: text !== ""
                text: control.text
                textFormat: Text.PlainText
                font: control.font
                color: control.ink
            }
        }
    }
    background: Rectangle {
        radius: Theme.radius
        color: {
            const base = control.off ? Theme.trackOff : control.kind === AppButton.Filled ? control.accent : control.kind === AppButton.Outlined ? Theme.surface : "transparent";
            if (control.down)
                return control.kind === AppButton.Filled ? Qt.darker(base, 1.15) : Theme.brandTint;
            return control.hovered && control.kind !== AppButton.Filled ? Theme.page : base;
        }
        border.width: control.visualFocus ? 2 : control.kind === AppButton.Outlined ? 1 : 0
        border.color: control.visualFocus ? Theme.brandDark : control.edge
    }

    MouseArea {
        anchors.fill: parent
        enabled: control.busy
        visible: enabled
    }
}
