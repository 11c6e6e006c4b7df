import QtQuick

// A coordinate in pixels that counts only with Enter; what was typed without it is dropped.
InputField {
    id: field

    property string name
    required property real value

    signal submitted(real value)

    function show() {
        text = value.toFixed(1);
    }

    label: name + " / px"
    inputMethodHints: Qt.ImhFormattedNumbersOnly
    Component.onCompleted: show()
    onValueChanged: if (!input.activeFocus)
        show()
    onAccepted: {
        const typed = Number(text.trim());
        if (text.trim() !== "" && isFinite(typed))
            submitted(typed);
        input.focus = false;
    }
    input.onActiveFocusChanged: if (!input.activeFocus)
        show()
}
