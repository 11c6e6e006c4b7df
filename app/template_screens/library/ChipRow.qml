import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// Narrows the library by one name of several. `chips` are {value, name, count}; the first stands for all, and one
// without a name for the rest.
TopBarStrip {
    id: row

    property var chips: []
    property string value
    property string all
    property string rest
    property string folderIcon // before names
    property string count: " · {count}"

    signal chosen(string value)

    Layout.fillWidth: true
    implicitHeight: 44

    Repeater {
        model: row.chips

        delegate: ChoiceChip {
            required property var modelData

            objectName: row.objectName + "-" + modelData.value
            text: (modelData.value === "" ? row.all : modelData.name || row.rest) + row.count.replace("{count}", modelData.count)
            icon.name: modelData.name === "" ? "" : row.folderIcon
            selected: modelData.value === row.value
            onClicked: row.chosen(modelData.value)
        }
    }
}
