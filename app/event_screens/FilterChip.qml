import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// Narrows a list to what it names.
T.AbstractButton {
    id: chip

    property bool selected: false

    implicitWidth: implicitContentWidth + 28
    implicitHeight: 42

    Accessible.role: Accessible.RadioButton
    Accessible.checked: selected

    background: Rectangle {
        radius: height / 2
        color: chip.selected || chip.down ? Theme.brandTint : Theme.surface
        border.width: chip.visualFocus ? 2 : 1
        border.color: chip.visualFocus ? Theme.brandDark : chip.selected ? Theme.brand : Theme.outline
    }
    contentItem: AppText {
        horizontalAlignment: Text.AlignHCenter
        verticalAlignment: Text.AlignVCenter
        role: AppText.Secondary
        text: chip.text
        color: chip.selected ? Theme.brandDark : Theme.text
    }
}
