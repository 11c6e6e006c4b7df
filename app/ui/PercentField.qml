import QtQuick
import QtQuick.Layouts

// A percentage that counts when it is finished: with Enter or on leaving the field. Its owner may take another one than
// was typed, or none: the field shows `value`.
RowLayout {
    id: field

    property string label
    required property real value
    property real maximum: 100

    signal changed(real value)

    function format(number): string { // a typed number makes qmllint crash
        return number.toFixed(2).replace(/\.?0+$/, "");
    }
    function commit() {
        if (input.text === format(value))
            return; // the field shows less than the value has
        const typed = Number(input.text.trim());
        const valid = input.text.trim() !== "" && isFinite(typed);
        const result = valid ? Math.min(Math.max(typed, 1), maximum) : value;
        if (result !== value)
            changed(result);
        input.text = format(value);
    }

    onValueChanged: input.text = format(value)
    Component.onCompleted: input.text = format(value)

    AppText {
        Layout.fillWidth: true
        role: AppText.Secondary
        text: field.label
        elide: Text.ElideRight
    }
    InputField {
        id: input

        objectName: field.objectName
        implicitWidth: 96
        inputMethodHints: Qt.ImhFormattedNumbersOnly
        input.horizontalAlignment: TextInput.AlignRight
        input.onActiveFocusChanged: if (!input.input.activeFocus)
            field.commit()
        onAccepted: input.input.focus = false
    }
    AppText {
        role: AppText.Secondary
        text: "%"
    }
}
