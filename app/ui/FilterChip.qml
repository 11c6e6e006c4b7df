import QtQuick
import QtQuick.Templates as T

// One of a few things to choose from, or to narrow a list to.
T.AbstractButton {
    id: chip

    property bool selected: false
    property color accent: Theme.brand // when it is selected

    implicitWidth: implicitContentWidth + 28
    implicitHeight: 44
    topInset: 5
    bottomInset: 5

    Accessible.role: Accessible.RadioButton
    Accessible.checked: selected

    background: Rectangle {
        radius: height / 2
        color: chip.selected ? chip.accent : chip.down ? Theme.brandTint : Theme.surface
        border.width: chip.visualFocus ? 2 : 1
        border.color: chip.visualFocus ? Theme.brandDark : chip.selected ? chip.accent : Theme.outline

        Behavior on color {
            ColorAnimation {
                duration: 150
            }
        }
    }
    contentItem: AppText {
        horizontalAlignment: Text.AlignHCenter
        verticalAlignment: Text.AlignVCenter
        role: AppText.Secondary
        text: chip.text
        color: chip.selected ? Theme.brandText : Theme.textSecondary
    }
}
