import QtQuick
import QtQuick.Layouts
import Kiosk.CameraControl
import Kiosk.Ui

// What a camera is set to, step by step, and the tools for a new place.
ColumnLayout {
    id: page

    required property CameraSettingsModel model

    readonly property bool usable: model.connected && !model.busy

    spacing: 8

    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get("params_saved_at_once")
        }
        BusySpinner {
            visible: page.model.reading
            size: 18
        }
        IconButton {
            objectName: "camera-quick-reload"
            enabled: page.usable && page.model.hasParams
            icon.name: "refresh"
            text: Texts.get("params_read_again")
            onClicked: page.model.reload()
        }
    }
    AppText {
        Layout.fillWidth: true
        visible: !page.model.connected || !page.model.hasParams
        role: AppText.Secondary
        text: Texts.get(page.model.connected ? "params_unsupported" : "params_disconnected")
        wrapMode: Text.Wrap
    }
    LayoutRepeater { // by number: an open list outlives the changes of the others
        model: page.model.connected && page.model.hasParams ? page.model.rows.length : 0

        ParamRowView {
            required property int modelData

            row: page.model.rows[modelData] ?? page.model.rows[0] // the last one may be about to go
            rows: page.model.rows
            enabled: page.usable || open // else its list would close
            onChosen: index => page.model.choose(row.name, index)
        }
    }
    CollapsibleSection {
        objectName: "camera-kelvin"
        visible: page.model.connected && page.model.hasParams
        icon: "thermometer"
        title: Texts.get("kelvin_title", {
            kelvin: page.model.kelvin > 0 ? page.model.kelvin + " K" : Texts.get("param_unread")
        })

        KelvinCard {
            Layout.fillWidth: true
            kelvin: page.model.kelvin
            kelvinMode: page.model.kelvinMode
            usable: page.usable
            onChosen: kelvin => page.model.chooseKelvin(kelvin)
        }
    }
    AppText {
        Layout.fillWidth: true
        visible: page.model.connected && page.model.hasParams && !page.model.reading && !page.model.readOk
        role: AppText.Secondary
        text: Texts.get("params_unread_hint")
        wrapMode: Text.Wrap
    }
    SceneSetupCard {
        Layout.fillWidth: true
        panelForm: true
        connected: page.model.connected
        busy: page.model.busy
        brightened: page.model.brightened
        canBrighten: page.model.canBrighten
        status: page.model.status
        onCalibrate: page.model.calibrate()
        onBrighten: on => page.model.brighten(on)
    }
}
