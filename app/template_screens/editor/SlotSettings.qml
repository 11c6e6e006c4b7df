import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// The boxes around a picture's openings, and what shall become of them.
ColumnLayout {
    id: settings

    required property SlotEditor model
    readonly property rect region: model.regions[model.selected] ?? Qt.rect(0, 0, 0, 0)
    readonly property int count: model.regions.length

    spacing: 8

    component Remark: AppText {
        Layout.fillWidth: true
        role: AppText.Small
        font.pixelSize: 11
        wrapMode: Text.Wrap
    }
    component Pixels: DecimalField {
        required property string side

        objectName: "slot-" + side
        Layout.fillWidth: true
        implicitWidth: 100
        onSubmitted: value => settings.model.setPixels(side, value)
    }

    AppText {
        role: AppText.Label
        text: Texts.get("slot_count", {
            count: settings.count
        })
    }
    Remark {
        visible: settings.count === 0
        text: Texts.get("slot_none")
    }
    Flow {
        Layout.fillWidth: true
        Layout.preferredHeight: childrenRect.height
        spacing: 4

        Repeater {
            model: settings.count

            delegate: ChoiceChip {
                required property int index

                objectName: "region-" + index
                text: index + 1
                selected: index === settings.model.selected
                onClicked: settings.model.selected = index
            }
        }
    }
    WrappingRow {
        spacing: 4

        AppButton {
            objectName: "drawRegion"
            kind: AppButton.Outlined
            enabled: settings.count < 32
            icon.name: "plus"
            text: settings.model.drawing ? Texts.get("slot_drawing") : Texts.get("slot_draw")
            onClicked: settings.model.drawing = !settings.model.drawing
        }
        AppButton {
            objectName: "removeRegion"
            kind: AppButton.Plain
            danger: true
            enabled: settings.count > 0
            text: Texts.get("slot_remove")
            onClicked: settings.model.removeSelected()
        }
    }
    GridLayout {
        visible: settings.count > 0
        columns: 2
        columnSpacing: 8

        Pixels {
            side: "x"
            name: "X"
            value: settings.region.x * settings.model.width
        }
        Pixels {
            side: "y"
            name: "Y"
            value: settings.region.y * settings.model.height
        }
        Pixels {
            side: "width"
            name: Texts.get("slot_width")
            value: settings.region.width * settings.model.width
        }
        Pixels {
            side: "height"
            name: Texts.get("slot_height")
            value: settings.region.height * settings.model.height
        }
    }
    PropertySwitch {
        objectName: "cutsOut"
        label: Texts.get("slot_transparent")
        value: settings.model.cutsOut
        onChanged: on => settings.model.cutsOut = on
    }
    Remark {
        text: Texts.get("slot_transparent_hint")
    }
    ColumnLayout {
        visible: settings.model.cutsOut
        spacing: 8

        DropDown {
            objectName: "cutMethod"
            Layout.fillWidth: true
            model: [Texts.get("slot_by_colour"), Texts.get("slot_whole_box")]
            currentIndex: settings.model.wholeBox ? 1 : 0
            onActivated: index => settings.model.wholeBox = index === 1
        }
        Remark {
            text: settings.model.wholeBox ? Texts.get("slot_whole_box_hint") : Texts.get("slot_by_colour_hint")
        }
        AppText {
            visible: !settings.model.wholeBox
            role: AppText.Small
            text: Texts.get("slot_tolerance", {
                value: settings.model.tolerance
            })
        }
        ValueSlider {
            objectName: "tolerance"
            Layout.fillWidth: true
            visible: !settings.model.wholeBox
            from: 10
            to: 80
            stepSize: 2
            value: settings.model.tolerance
            onMoved: settings.model.tolerance = Math.round(value)
        }
        AppText {
            role: AppText.Small
            text: Texts.get("slot_inset", {
                value: settings.model.inset
            })
        }
        ValueSlider {
            objectName: "inset"
            Layout.fillWidth: true
            from: 0
            to: 12
            stepSize: 1
            value: settings.model.inset
            onMoved: settings.model.inset = Math.round(value)
        }
        Remark {
            text: Texts.get("slot_inset_hint")
        }
    }
    CheckOption {
        objectName: "createsSlots"
        checked: settings.model.createsSlots
        text: Texts.get("slot_create")
        onToggled: settings.model.createsSlots = checked
    }
    DropDown {
        objectName: "replacesSlots"
        Layout.fillWidth: true
        visible: settings.model.createsSlots && settings.model.hasSlots
        model: [Texts.get("slot_replace"), Texts.get("slot_append")]
        currentIndex: settings.model.replacesSlots ? 0 : 1
        onActivated: index => settings.model.replacesSlots = index === 0
    }
    Remark {
        text: Texts.get("slot_end_hint")
    }
}
