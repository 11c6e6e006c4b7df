import QtQuick
import QtQuick.Templates as T

// The button of dense tool bars.
T.Button {
    id: control

    property bool selected: false
    property bool primary: false
    property bool danger: false
    property bool once: false // two quick taps are one
    property bool chooses: false // its text from a list
    property real widestText: Infinity

    readonly property color ink: !enabled ? Theme.textMuted : primary ? Theme.brandText : danger ? Theme.danger : selected ? Theme.brand : Theme.text

    implicitWidth: Math.max(40, implicitContentWidth + 24)
    implicitHeight: Math.max(38, implicitContentHeight + 20)

    contentItem: Item {
        implicitWidth: row.implicitWidth
        implicitHeight: row.implicitHeight

        Row {
            id: row

            anchors.centerIn: parent
            spacing: 6

            Icon {
                anchors.verticalCenter: parent.verticalCenter
                visible: control.icon.name !== ""
                name: control.icon.name
                size: 17
                color: control.ink
            }
            Text {
                anchors.verticalCenter: parent.verticalCenter
                width: Math.min(implicitWidth, control.widestText)
                text: control.text
                elide: Text.ElideRight
                textFormat: Text.PlainText
                font.pixelSize: 12
                font.weight: Font.DemiBold
                color: control.ink
            }
            Icon {
                anchors.verticalCenter: parent.verticalCenter
                visible: control.chooses
                name: "menu-down"
                size: 17
                color: control.ink
            }
        }
    }
    background: Rectangle {
        radius: Theme.radius
        color: control.primary ? Theme.brand : control.selected ? Theme.brandTint : control.down ? Theme.page : Theme.surface
        border.color: control.primary || control.selected ? Qt.rgba(Theme.brand.r, Theme.brand.g, Theme.brand.b, 0.35) : Theme.outline
    }

    Hint {
        visible: control.hovered && control.text !== ""
        text: control.text
    }
}
