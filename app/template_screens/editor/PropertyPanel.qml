import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.PrintScreens
import Kiosk.TemplateScreens
import Kiosk.Templates
import Kiosk.Ui

// What can be set for the paper, and for the selected element.
Flickable {
    id: panel

    required property TemplateEditorModel model
    readonly property string type: model.element.type ?? ""
    readonly property var printing: model.printing // whose parts have types of another module
    readonly property string selected: model.element.id ?? ""
    property bool isSelectionNew: false

    objectName: "editor-properties-scroll"
    contentHeight: column.height + 48
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollHandle {}
    onSelectedChanged: isSelectionNew = selected !== ""

    Connections { // shows what only this kind of element has, or else its place and size, once all have their heights
        target: panel.isSelectionNew && panel.visible ? panel.Window.window : null

        function onAfterAnimating(): void {
            const sections = {
                "text": textSection,
                "photo": slotSection,
                "qr": codeSection,
                "image": pictureSection
            };
            const section = sections[panel.type] ?? geometry;
            panel.contentY = Math.max(0, Math.min(section.y, panel.contentHeight - panel.height));
            panel.isSelectionNew = false;
        }
    }
    component Section: Loader {
        property bool shown: true

        width: parent.width
        active: shown
        visible: shown
    }

    Column {
        id: column

        x: 12
        y: 12
        width: panel.width - 24
        spacing: 16

        PaperSection {
            model: panel.model
        }
        Section {
            shown: panel.type === ""
            sourceComponent: BackgroundSection {
                model: panel.model
            }
        }
        Section {
            id: geometry

            shown: panel.type !== ""
            sourceComponent: GeometrySection {
                model: panel.model
            }
        }
        Section {
            shown: panel.type !== ""
            sourceComponent: StyleSection {
                model: panel.model
            }
        }
        Section {
            id: textSection

            shown: panel.type === "text"
            sourceComponent: TextSection {
                model: panel.model
            }
        }
        Section {
            id: slotSection

            shown: panel.type === "photo"
            sourceComponent: PhotoSlotSection {
                model: panel.model
            }
        }
        Section {
            id: codeSection

            shown: panel.type === "qr"
            sourceComponent: QrSection {
                model: panel.model
            }
        }
        Section {
            id: pictureSection

            shown: panel.type === "image"
            sourceComponent: PictureSection {
                model: panel.model
            }
        }
        PanelBox {
            title: Texts.get("tpl_printing")

            PrinterBindingPanel {
                Layout.fillWidth: true
                model: panel.printing.binding
                templatePicture: TemplateRenderer {
                    preview: panel.model.preview
                    samplePhotos: true
                    radius: 0
                }
            }
        }
        PanelBox {
            title: Texts.get("tpl_brand")

            Repeater {
                model: ["hasLogo", "hasDate", "hasEventName"]

                delegate: InfoRow {
                    required property string modelData

                    label: Texts.get("tpl_" + modelData)
                    value: panel.model.design[modelData] ? Texts.get("tpl_on") : Texts.get("tpl_off")
                }
            }
        }
    }
}
