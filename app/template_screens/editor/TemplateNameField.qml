import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui

// The template's name; a tap makes it a field.
Item {
    id: field

    required property string name
    property bool editing: false

    signal renamed(string name)

    function commit(): void {
        if (!editing)
            return;
        editing = false;
        const typed = input.text.trim() || Texts.get("tpl_untitled");
        if (typed !== name)
            renamed(typed);
    }

    implicitWidth: 200
    implicitHeight: 32

    T.AbstractButton {
        objectName: "templateName"
        anchors.fill: parent
        visible: !field.editing
        text: field.name
        onClicked: {
            input.text = field.name;
            field.editing = true;
            input.input.forceActiveFocus();
            input.input.selectAll();
        }

        contentItem: AppText {
            role: AppText.Strong
            font.pixelSize: 16
            text: field.name
            elide: Text.ElideRight
            verticalAlignment: Text.AlignVCenter
        }
    }
    InputField {
        id: input

        objectName: "templateNameField"
        anchors.verticalCenter: parent.verticalCenter
        width: parent.width
        visible: field.editing
        onAccepted: field.commit()
        input.onActiveFocusChanged: if (!input.input.activeFocus)
            field.commit()
    }
}
