import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// The template's elements, the topmost first.
ListView {
    id: list

    required property TemplateEditorModel editor
    readonly property var elements: editor.design.elements ?? []
    readonly property var icons: ({
            photo: "image-filter-frames",
            text: "format-text",
            rect: "checkbox-blank-outline",
            circle: "checkbox-blank-circle-outline",
            line: "minus",
            icon: "star-outline",
            image: "image",
            qr: "qrcode"
        })

    function label(element): string {
        switch (element.type) {
        case "photo":
            return Texts.get("tpl_layer_photo", {
                number: (element.slotIndex ?? 0) + 1
            });
        case "text":
            return element.isPhotoNumber ? Texts.get("tpl_layer_number") : Texts.get("tpl_layer_text", {
                text: element.text ?? ""
            });
        case "image":
            return (element.assetPath ?? "").startsWith("asset-bg-") ? Texts.get("tpl_layer_background") : Texts.get("tpl_add_image");
        case "qr":
            return element.qrContent === "event" ? Texts.get("tpl_layer_event_code") : Texts.get("tpl_layer_photo_code");
        }
        return Texts.get("tpl_add_" + element.type);
    }

    objectName: "layers"
    model: elements.length // rows stay where they are when one changes
    topMargin: 8
    bottomMargin: 12
    leftMargin: 12
    rightMargin: 12
    clip: true
    spacing: 6
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollHandle {}

    EmptyStatePanel {
        anchors.centerIn: parent
        visible: list.count === 0
        icon: "layers"
        title: Texts.get("tpl_no_elements")
        message: Texts.get("tpl_no_elements_hint")
    }

    delegate: Rectangle {
        id: row

        required property int index
        readonly property int place: list.count - index - 1
        readonly property var element: list.elements[place] ?? ({})
        readonly property bool selected: element.id === list.editor.element.id

        width: list.width - 24
        height: 46
        radius: Theme.radius
        color: selected ? Theme.brandTint : Theme.page
        border.color: selected ? Theme.brand : Theme.outline

        component Action: IconButton {
            implicitWidth: 36
            inset: 2
        }

        RowLayout {
            anchors.fill: parent
            anchors.leftMargin: 10
            spacing: 0

            T.AbstractButton {
                id: entry

                objectName: "layer-" + row.element.id
                Layout.fillWidth: true
                Layout.fillHeight: true
                text: list.label(row.element)
                onClicked: list.editor.select(row.element.id)

                contentItem: RowLayout {
                    spacing: 8

                    Icon {
                        name: list.icons[row.element.type] ?? ""
                        size: 15
                        color: Theme.textSecondary
                    }
                    AppText {
                        Layout.fillWidth: true
                        role: AppText.Small
                        font.weight: Font.DemiBold
                        font.strikeout: row.element.visible === false
                        text: entry.text
                        color: row.element.visible === false ? Theme.textMuted : Theme.text
                        elide: Text.ElideRight
                    }
                    AppText {
                        role: AppText.Small
                        font.pixelSize: 10
                        text: row.place + 1
                        color: Theme.textMuted
                    }
                }
            }
            Action {
                objectName: "layerUp-" + row.element.id
                enabled: row.index > 0
                icon.name: "arrow-up"
                text: Texts.get("tpl_layer_up")
                onClicked: list.editor.moveLayer(row.element.id, 1)
            }
            Action {
                objectName: "layerDown-" + row.element.id
                enabled: row.place > 0
                icon.name: "arrow-down"
                text: Texts.get("tpl_layer_down")
                onClicked: list.editor.moveLayer(row.element.id, -1)
            }
            Action {
                objectName: "layerEye-" + row.element.id
                icon.name: row.element.visible ? "eye" : "eye-off"
                text: row.element.visible ? Texts.get("tpl_layer_hide") : Texts.get("tpl_layer_show")
                onClicked: list.editor.setLayer(row.element.id, {
                    "visible": !row.element.visible
                })
            }
            Action {
                objectName: "layerLock-" + row.element.id
                icon.name: row.element.locked ? "lock" : "lock-open-outline"
                text: row.element.locked ? Texts.get("tpl_layer_unlock") : Texts.get("tpl_layer_lock")
                onClicked: list.editor.setLayer(row.element.id, {
                    "locked": !row.element.locked
                })
            }
        }
    }
}
