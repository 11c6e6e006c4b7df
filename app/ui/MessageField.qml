import QtQuick
import QtQuick.Templates as T

// Several lines of text to type: as high as they need, between `fewest` and 16 lines, and then they scroll.
Column {
    id: field

    property alias text: input.text
    property alias placeholder: hint.text
    property string label
    property int maximumLength: 8000
    property int fewest: 8
    property alias input: input

    signal edited(string text)

    spacing: 6

    AppText {
        visible: text !== ""
        role: AppText.Secondary
        text: field.label
    }
    Flickable {
        id: view

        readonly property real line: 22

        width: parent.width
        height: Math.max(field.fewest * line, Math.min(16 * line, input.contentHeight)) + 24
        contentHeight: input.height
        boundsBehavior: Flickable.StopAtBounds
        clip: true
        T.ScrollBar.vertical: ScrollHandle {}

        function follow(place: rect): void {
            if (place.y < contentY + 12)
                contentY = Math.max(0, place.y - 12);
            else if (place.y + place.height > contentY + height - 12)
                contentY = place.y + place.height + 12 - height;
        }

        Rectangle {
            y: view.contentY
            width: view.width
            height: view.height
            radius: 10
            color: Theme.surface
            border.width: input.activeFocus ? 1.2 : 1
            border.color: input.activeFocus ? Theme.brand : Theme.outline
        }
        T.TextArea {
            id: input

            objectName: field.objectName + "Input"
            width: view.width
            height: Math.max(view.height, contentHeight + 24)
            padding: 12
            wrapMode: TextEdit.Wrap
            textFormat: TextEdit.PlainText
            font.pixelSize: 14
            color: Theme.text
            selectionColor: Theme.brand
            selectedTextColor: Theme.brandText
            selectByMouse: true
            opacity: enabled ? 1 : 0.5
            onCursorRectangleChanged: view.follow(cursorRectangle)
            onTextChanged: {
                if (length > field.maximumLength)
                    remove(field.maximumLength, length);
                field.edited(text);
            }

            AppText {
                id: hint

                x: 12
                y: 12
                width: parent.width - 24
                visible: input.length === 0 && input.preeditText === ""
                role: AppText.Secondary
                color: Theme.textMuted
                wrapMode: Text.Wrap
            }
        }
    }
}
