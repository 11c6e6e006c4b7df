import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// The properties of the selected element or the paper, and the layers.
Rectangle {
    id: panel

    required property TemplateEditorModel model
    property bool layers: false

    color: Theme.surface

    Connections {
        function onPhotoNumberAdded() {
            panel.layers = false;
        }

        target: panel.model
    }
    ColumnLayout {
        anchors.fill: parent
        spacing: 0

        RowLayout {
            Layout.margins: 12
            spacing: 8

            TopBarButton {
                objectName: "propertiesTab"
                Layout.fillWidth: true
                Layout.preferredWidth: 1
                icon.name: "tune"
                text: Texts.get("tpl_tab_properties")
                selected: !panel.layers
                onClicked: panel.layers = false
            }
            TopBarButton {
                objectName: "layersTab"
                Layout.fillWidth: true
                Layout.preferredWidth: 1
                icon.name: "layers"
                text: Texts.get("tpl_tab_layers", {
                    count: panel.model.design.elements?.length ?? 0
                })
                selected: panel.layers
                onClicked: panel.layers = true
            }
        }
        Line {}
        LayerList {
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: panel.layers
            editor: panel.model
        }
        PropertyPanel { // hidden, not made anew: its layouts would keep the heights of texts that have no width yet
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: !panel.layers
            model: panel.model
        }
    }
}
