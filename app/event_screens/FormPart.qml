import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// What the editor asks for, below its heading.
ColumnLayout {
    id: part

    required property string label
    property bool isRequired: false
    property bool isOptional: false

    Layout.fillWidth: true
    spacing: 6

    Row {
        AppText {
            role: AppText.Secondary
            font.weight: Font.DemiBold
            color: Theme.text
            text: part.label
        }
        AppText {
            visible: part.isRequired
            role: AppText.Secondary
            color: Theme.danger
            text: " *"
        }
        AppText {
            anchors.verticalCenter: parent.verticalCenter
            visible: part.isOptional
            role: AppText.Small
            text: Texts.get("event_optional_mark")
        }
    }
}
