import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// Chooses one of several names, none, or a new one.
Dialog {
    id: dialog

    property string caption
    property string current
    property var names: []
    property string hint
    property string none
    property string newName // the key of the text that offers one

    readonly property string query: field.text.trim()
    readonly property string known: names.find(name => name.toLowerCase() === query.toLowerCase()) ?? ""
    readonly property var fitting: names.filter(name => name.toLowerCase().includes(query.toLowerCase()))
    readonly property var shown: ["", ...fitting, ...(query !== "" && known === "" ? [query] : [])]

    signal chosen(string name)

    function ask(): void {
        field.text = current;
        open();
        field.input.forceActiveFocus();
        field.input.selectAll();
    }
    function take(name: string): void {
        close();
        chosen(name);
    }

    widest: 340
    y: 72
    padding: 16

    contentItem: ColumnLayout {
        spacing: 8

        AppText {
            visible: text !== ""
            role: AppText.Small
            text: dialog.caption
        }
        InputField {
            id: field

            objectName: "pickedName"
            Layout.fillWidth: true
            placeholder: dialog.hint
            onAccepted: dialog.take(dialog.known || dialog.query)
        }
        ListView {
            Layout.fillWidth: true
            implicitHeight: Math.min(contentHeight, 320)
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: dialog.shown
            delegate: SidePanelEntry {
                id: entry

                required property string modelData
                readonly property bool isNew: modelData !== "" && !dialog.names.includes(modelData)

                objectName: "name-" + modelData
                width: ListView.view.width
                height: 44
                selected: modelData === dialog.current
                icon.name: modelData === "" ? "block-helper" : isNew ? "plus" : "tag"
                text: modelData === "" ? dialog.none : isNew ? Texts.get(dialog.newName, {
                    name: modelData
                }) : modelData
                onClicked: dialog.take(modelData)
            }
        }
    }
}
