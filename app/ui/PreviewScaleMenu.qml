import QtQuick

// How the live picture fills the screen, chosen from a small menu. `chosen` is 0 for automatic, 1 for the filled screen,
// 2 for the whole picture.
IconButton {
    id: button

    required property int chosen

    signal picked(int scale)

    objectName: "previewScale"
    icon.name: "crop-free"
    text: Texts.get("preview_settings_title")
    highlighted: menu.visible
    onClicked: menu.open()

    MenuPopup {
        id: menu

        x: button.width - width
        y: button.height + 6
        width: 200
        height: entries.height + 8
        focus: true

        contentItem: Item {
            Column {
                id: entries

                width: parent.width

                Repeater {
                    model: [Texts.get("preview_scale_auto"), Texts.get("preview_scale_fill"), Texts.get("preview_scale_complete")]
                    delegate: CheckOption {
                        required property string modelData
                        required property int index

                        objectName: "previewScale-" + index
                        x: 10
                        width: entries.width - 2 * x
                        height: 48
                        text: modelData
                        checkable: false
                        checked: index === button.chosen
                        onClicked: {
                            menu.close();
                            button.picked(index);
                        }
                    }
                }
            }
        }
    }
}
