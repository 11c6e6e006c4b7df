import QtQuick
import QtQuick.Layouts
import Kiosk.CameraControl
import Kiosk.Ui

// The exposure settings of the camera on the devices page, or those that its maker's driver knows.
SectionCard {
    id: card

    required property DeviceParamsModel model

    readonly property bool usable: !model.busy
    readonly property bool isBrand: model.state === DeviceParamsModel.Brand

    objectName: "deviceParams"
    icon: "tune"
    title: Texts.get("params_title")
    subtitle: Texts.get(isBrand ? "brand_subtitle" : "params_subtitle")

    component Remark: RowLayout {
        id: remark

        property string icon: "information-outline"
        property string text

        spacing: 10

        Icon {
            Layout.alignment: Qt.AlignTop
            name: remark.icon
            color: Theme.textMuted
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: remark.text
            wrapMode: Text.Wrap
        }
    }

    Loader {
        Layout.fillWidth: true
        active: card.isBrand
        visible: active
        sourceComponent: BrandParams {
            model: card.model.brand
        }
    }
    RowLayout {
        visible: card.model.state === DeviceParamsModel.Loading
        spacing: 10

        BusySpinner {
            size: 18
        }
        AppText {
            role: AppText.Secondary
            text: Texts.get("params_loading")
        }
    }
    Remark {
        visible: card.model.state === DeviceParamsModel.NoCamera
        text: Texts.get("params_canon_only")
    }
    Remark {
        visible: card.model.state === DeviceParamsModel.Unreadable
        icon: "alert-circle-outline"
        text: Texts.get("params_turn_to_m")
    }
    AppButton {
        objectName: "reloadParams"
        visible: card.model.state === DeviceParamsModel.Unreadable
        kind: AppButton.Outlined
        implicitHeight: 44
        icon.name: "refresh"
        text: Texts.get("params_reload")
        onClicked: card.model.load()
    }
    Loader { // the camera answers when the page is seen already
        Layout.fillWidth: true
        active: card.model.state === DeviceParamsModel.Ready
        visible: active
        sourceComponent: ColumnLayout {
            spacing: 18

            NoteBox {
                Layout.fillWidth: true
                icon: "lightbulb-outline"
                text: Texts.get("params_tip")
            }
            LayoutRepeater { // by number: a control under somebody's finger outlives the changes of the others
                model: card.model.steps.length

                ParamStepper {
                    required property int modelData

                    row: card.model.steps[modelData]
                    visible: row.choices.length > 0
                    enabled: card.usable
                    onStepped: index => card.model.step(row.name, index)
                }
            }
            LayoutRepeater {
                model: card.model.modes.length

                ParamChips {
                    required property int modelData

                    row: card.model.modes[modelData]
                    visible: row.choices.length > 0
                    enabled: card.usable
                    onChosen: index => card.model.choose(row.name, index)
                }
            }
            KelvinCard {
                Layout.fillWidth: true
                kelvin: card.model.kelvin
                kelvinMode: card.model.kelvinMode
                usable: card.usable
                onChosen: kelvin => card.model.chooseKelvin(kelvin)
            }
        }
    }
}
