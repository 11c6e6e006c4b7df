import QtQuick
import Kiosk.Ui

// How the live picture fills the screen, a PreviewDisplay.Scale, chosen from a small menu.
IconButton {
    id: button

    required property int chosen

    readonly property var labels: ({
            [PreviewDisplay.Auto]: Texts.get("preview_scale_auto"),
            [PreviewDisplay.Fill]: Texts.get("preview_scale_fill"),
            [PreviewDisplay.Complete]: Texts.get("preview_scale_complete")
        })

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
                    model: [PreviewDisplay.Auto, PreviewDisplay.Fill, PreviewDisplay.Complete]
                    delegate: CheckOption {
                        required property int modelData

                        objectName: "previewScale-" + modelData
                        x: 10
                        width: entries.width - 2 * x
                        height: 48
                        text: button.labels[modelData]
                        checkable: false
                        checked: modelData === button.chosen
                        onClicked: {
                            menu.close();
                            button.picked(modelData);
                        }
                    }
                }
            }
        }
    }
}
