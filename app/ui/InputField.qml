import QtQuick
import QtQuick.Templates as T

// One line of text to type. `label` stands above it, `problem` below it in red.
Item {
    id: field

    property alias text: input.text
    property alias placeholder: input.placeholderText
    property alias validator: input.validator
    property alias inputMethodHints: input.inputMethodHints
    property alias maximumLength: input.maximumLength
    property alias echoMode: input.echoMode
    property alias readOnly: input.readOnly
    property alias input: input
    property string label
    property string icon
    property string problem

    signal edited(string text)
    signal accepted

    implicitWidth: 260
    implicitHeight: column.implicitHeight

    Column {
        id: column

        width: parent.width
        spacing: 6

        AppText {
            visible: text !== ""
            role: AppText.Secondary
            text: field.label
        }
        T.TextField {
            id: input

            objectName: field.objectName + "Input"
            width: parent.width
            implicitHeight: 42
            leftPadding: field.icon === "" ? 12 : 38
            rightPadding: 12
            verticalAlignment: TextInput.AlignVCenter
            font.pixelSize: 14
            color: Theme.text
            selectionColor: Theme.brand
            selectedTextColor: Theme.brandText
            selectByMouse: true
            placeholderTextColor: Theme.textMuted
            opacity: enabled ? 1 : 0.5
            onTextChanged: if (!activeFocus)
                cursorPosition = 0 // so that a long text shows its beginning
            onTextEdited: field.edited(text)
            onAccepted: field.accepted()

            background: Rectangle {
                radius: 10
                color: Theme.surface
                border.width: input.activeFocus ? 1.2 : 1
                border.color: field.problem !== "" ? Theme.danger : input.activeFocus ? Theme.brand : Theme.outline
            }

            Text {
                x: input.leftPadding
                width: input.width - x - 12
                height: input.height
                visible: input.length === 0 && input.preeditText === ""
                text: input.placeholderText
                textFormat: Text.PlainText
                font.pixelSize: 13
                color: Theme.textMuted
                verticalAlignment: Text.AlignVCenter
                elide: Text.ElideRight
            }
            Icon {
                x: 12
                anchors.verticalCenter: parent.verticalCenter
                visible: field.icon !== ""
                name: field.icon
                color: Theme.textMuted
            }
        }
        AppText {
            visible: text !== ""
            width: parent.width
            wrapMode: Text.Wrap
            role: AppText.Small
            text: field.problem
            color: Theme.danger
        }
    }
}
