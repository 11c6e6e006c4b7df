import QtQuick
import Kiosk.Ui
import Kiosk.PrintScreens

// The same for one number, on a page that has other things to show.
Column {
    id: panel

    required property QuickReprintModel model
    property string photo // a print of the photo that is meant while no number is typed

    signal found(string recordKey)

    // The photo that is meant: the only one with this number, or the one that was chosen.
    readonly property int current: model.count === 1 ? 0 : choice.currentIndex
    property string message

    readonly property bool typing: field.input.activeFocus
    readonly property string match: current < 0 || field.text === "" ? "" : model.recordOf(current)

    function submit() {
        if (model.count === 0)
            message = Texts.get("reprint_check_number");
        else if (current < 0)
            message = Texts.get("reprint_choose_event");
        else if (!model.isReady(current))
            message = Texts.get("reprint_no_picture");
        else
            model.reprint(current);
    }

    spacing: 6
    onMatchChanged: if (match !== "")
        telling.restart()
    onPhotoChanged: model.photo = photo
    onTypingChanged: if (typing)
        model.open() // with what was printed since
    Component.onCompleted: {
        model.numbersOnly = true;
        model.query = ""; // the field is empty
        model.photo = photo;
    }

    Timer { // the page may choose another photo then, and this panel must have come to rest
        id: telling

        interval: 0
        onTriggered: panel.found(panel.match)
    }
    WrappingRow {
        spacing: 8

        InputField {
            id: field

            objectName: "print-inline-number"
            width: Math.max(100, Math.min(220, panel.width))
            readOnly: panel.model.submitting
            placeholder: Texts.get("reprint_number")
            onReadOnlyChanged: if (!readOnly && panel.typing)
                input.selectAll() // the next number takes the place of what was ordered
            onEdited: text => {
                panel.message = "";
                panel.model.query = text;
                choice.currentIndex = -1;
            }
            onAccepted: panel.submit()
        }
        IconButton {
            objectName: "print-inline-minus"
            enabled: !panel.model.submitting && panel.model.copies > 1
            icon.name: "minus"
            text: Texts.get("reprint_fewer")
            onClicked: --panel.model.copies
        }
        AppText {
            height: 44
            verticalAlignment: Text.AlignVCenter
            role: AppText.Label
            text: Texts.get("reprint_count", {
                count: panel.model.copies
            })
        }
        IconButton {
            objectName: "print-inline-plus"
            enabled: !panel.model.submitting && panel.model.copies < 99
            icon.name: "plus"
            text: Texts.get("reprint_more_copies")
            onClicked: ++panel.model.copies
        }
        AppButton {
            objectName: "print-inline-submit"
            kind: AppButton.Outlined
            busy: panel.model.submitting
            icon.name: "printer"
            text: Texts.get(panel.model.submitting ? "reprint_submitting" : "reprint_title")
            onClicked: panel.submit()
        }
    }
    DropDown {
        id: choice

        objectName: "print-inline-match"
        width: Math.min(parent.width, 460)
        visible: panel.model.count > 1
        enabled: !panel.model.submitting
        currentIndex: -1
        textRole: "label"
        displayText: currentIndex < 0 ? Texts.get("reprint_same_number") : currentText
        model: panel.model
    }
    AppText {
        objectName: "print-inline-status"
        width: parent.width
        role: AppText.Small
        wrapMode: Text.Wrap
        maximumLineCount: 2
        text: panel.message !== "" ? panel.message : field.text.trim() === "" && panel.model.count === 0 ? Texts.get("reprint_type_number") : panel.model.count === 0 ? Texts.get("reprint_no_number") : panel.current < 0 ? Texts.get("reprint_check_event") : panel.model.isReady(panel.current) ? panel.model.label(panel.current) + " · " + Texts.get("reprint_saved") : Texts.get("reprint_no_picture")
    }
}
