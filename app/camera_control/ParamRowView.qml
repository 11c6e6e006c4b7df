import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// One setting of the camera: a step back, all its choices, a step on.
RowLayout {
    id: view

    required property var row // a ParamRow
    required property var rows // with those above and below it

    readonly property string label: Texts.get("param_name_" + row.name)
    readonly property bool open: list.popup.visible

    signal chosen(int index)

    Layout.fillWidth: true
    spacing: 4

    Icon {
        name: view.row.icon
        size: 18
        color: Theme.textMuted
    }
    TextMetrics {
        id: longest

        font: caption.font
        text: view.rows.map(row => Texts.get("param_name_" + row.name)).reduce((before, next) => next.length > before.length ? next : before)
    }
    AppText {
        id: caption

        Layout.preferredWidth: Math.max(44, Math.ceil(longest.advanceWidth)) // so that all rows line up
        role: AppText.Secondary
        text: view.label
        color: Theme.text
    }
    IconButton {
        objectName: "camera-quick-" + view.row.name + "-previous"
        enabled: view.row.index > 0
        icon.name: "chevron-left"
        text: Texts.get("param_previous", {
            name: view.label
        })
        onClicked: view.chosen(view.row.index - 1)
    }
    DropDown {
        id: list

        objectName: "camera-quick-" + view.row.name + "-value"
        Layout.fillWidth: true
        implicitWidth: 100
        implicitHeight: 44
        enabled: view.row.choices.length > 0
        model: view.row.choices
        currentIndex: view.row.index
        displayText: view.row.value
        onActivated: index => view.chosen(index)
    }
    IconButton {
        objectName: "camera-quick-" + view.row.name + "-next"
        enabled: view.row.index >= 0 && view.row.index < view.row.choices.length - 1
        icon.name: "chevron-right"
        text: Texts.get("param_next", {
            name: view.label
        })
        onClicked: view.chosen(view.row.index + 1)
    }
}
