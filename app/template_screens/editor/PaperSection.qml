import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// The paper for which the template is designed.
PanelBox {
    id: section

    required property TemplateEditorModel model
    readonly property var design: model.design
    readonly property var paper: model.paper
    readonly property bool landscape: design.orientation === "landscape"

    function millimetres(inches: real): string {
        return (inches * 25.4).toFixed(1);
    }

    component Caption: AppText {
        Layout.fillWidth: true
        role: AppText.Small
        font.pixelSize: 11
        wrapMode: Text.Wrap
    }

    title: Texts.get("tpl_paper")

    PropertySwitch {
        objectName: "duplex"
        enabled: !section.paper.panorama
        label: Texts.get("tpl_duplex")
        value: section.paper.duplex ?? false
        onChanged: on => section.model.setDuplex(on)
    }
    Caption {
        text: section.paper.panorama ? Texts.get("tpl_duplex_never") : Texts.get("tpl_duplex_hint")
    }
    InfoRow {
        label: Texts.get("tpl_layout")
        value: section.paper.layout ?? ""
    }
    InfoRow {
        label: Texts.get("tpl_photos")
        value: section.paper.photos ?? 0
    }
    InfoRow {
        label: Texts.get("tpl_elements")
        value: section.design.elements?.length ?? 0
    }
    Caption {
        font.weight: Font.DemiBold
        text: Texts.get("tpl_paper_size")
    }
    Flow {
        Layout.fillWidth: true
        Layout.preferredHeight: childrenRect.height
        spacing: 4

        Repeater {
            model: section.model.papers

            delegate: ChoiceChip {
                required property var modelData

                objectName: "paper-" + modelData.key
                visible: !modelData.panorama
                text: Texts.get("tpl_" + modelData.key)
                selected: modelData.key === section.design.paperSizeEnum
                onClicked: modelData.key === "sizeCustom" ? custom.ask() : section.model.choosePaper(modelData.key)
            }
        }
    }
    Caption {
        font.weight: Font.DemiBold
        text: Texts.get("tpl_panorama")
    }
    Flow {
        Layout.fillWidth: true
        Layout.preferredHeight: childrenRect.height
        spacing: 4

        Repeater {
            model: section.model.papers

            delegate: ChoiceChip {
                required property var modelData

                objectName: "panorama-preset-" + modelData.key
                visible: modelData.panorama
                text: Texts.get("tpl_" + modelData.key)
                selected: modelData.key === section.design.paperSizeEnum
                onClicked: section.model.choosePaper(modelData.key)
            }
        }
    }
    Caption {
        objectName: "panorama-preset-dimensions"
        text: !section.paper.panorama ? "6×14：152.4 × 355.6 mm\n6×20：152.4 × 508.0 mm" : Texts.get("tpl_panorama_size", {
            width: section.millimetres(section.paper.width),
            height: section.millimetres(section.paper.height),
            parts: section.design.paperSizeEnum === "size6x14" ? 2 : 3
        })
    }
    Caption {
        text: Texts.get("tpl_panorama_hint")
    }
    RowLayout {
        Layout.fillWidth: true

        Caption {
            font.weight: Font.DemiBold
            text: Texts.get("tpl_orientation")
        }
        TopBarButton {
            objectName: "turnPaper"
            selected: true
            icon.name: section.landscape ? "crop-landscape" : "crop-portrait"
            text: section.landscape ? Texts.get("tpl_landscape") : Texts.get("tpl_portrait")
            onClicked: section.model.setDesign({
                "orientation": section.landscape ? "portrait" : "landscape"
            })
        }
    }
    Rectangle {
        Layout.fillWidth: true
        implicitHeight: size.implicitHeight + 16
        radius: Theme.radius
        color: Theme.surface

        Column {
            id: size

            anchors.centerIn: parent
            spacing: 2

            AppText {
                anchors.horizontalCenter: parent.horizontalCenter
                role: AppText.Label
                font.pixelSize: 12
                text: (section.paper.width ?? 0).toFixed(1) + "\" × " + (section.paper.height ?? 0).toFixed(1) + "\""
            }
            AppText {
                anchors.horizontalCenter: parent.horizontalCenter
                role: AppText.Small
                text: section.paper.pixelWidth + " × " + section.paper.pixelHeight + " px"
            }
        }
    }
    RowLayout {
        Layout.fillWidth: true

        Caption {
            font.weight: Font.DemiBold
            text: Texts.get("tpl_dpi")
        }
        LayoutRepeater {
            model: section.paper.panorama ? [300] : [300, 600]

            delegate: ChoiceChip {
                required property int modelData

                objectName: "dpi-" + modelData
                text: modelData + " dpi"
                selected: modelData === section.design.dpi
                onClicked: section.model.setDpi(modelData)
            }
        }
    }
    Caption {
        text: Texts.get("tpl_dpi_hint")
    }
    CustomPaperDialog {
        id: custom

        dpi: section.design.dpi ?? 300
        inches: Qt.size(section.design.customWidthInches ?? 4, section.design.customHeightInches ?? 6)
        onChosen: (width, height) => section.model.setCustomPaper(width, height)
    }
}
