import QtQuick
import QtQuick.Templates as T

// Shows `checked` as its owner has it: a tap only asks for the change, and the switch moves when the owner has made it.
T.AbstractButton {
    id: control

    property bool value: false

    signal changeAsked(bool value)

    implicitWidth: 44
    implicitHeight: 44
    topInset: 9
    bottomInset: 9
    opacity: enabled ? 1 : 0.5
    onClicked: changeAsked(!value)

    Accessible.role: Accessible.CheckBox
    Accessible.checked: value

    background: Rectangle {
        radius: height / 2
        color: control.value ? Theme.brand : Theme.trackOff
        border.width: control.visualFocus ? 2 : 0
        border.color: Theme.brandDark

        Rectangle {
            x: control.value ? parent.width - width - 3 : 3
            anchors.verticalCenter: parent.verticalCenter
            width: 20
            height: 20
            radius: 10
            color: control.enabled ? "white" : Theme.page

            Behavior on x {
                NumberAnimation {
                    duration: 120
                }
            }
        }
    }
}
