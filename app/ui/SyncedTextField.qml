import QtQuick

// A text that is edited here and may change elsewhere too: the caret stays where it was, as far as the text reaches.
InputField {
    id: field

    required property string value

    Component.onCompleted: text = value
    onValueChanged: {
        if (text === value)
            return;
        const caret = Math.min(input.cursorPosition, value.length);
        text = value;
        input.cursorPosition = caret;
    }
}
