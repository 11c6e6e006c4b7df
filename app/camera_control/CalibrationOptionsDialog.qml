import QtQuick
import Kiosk.CameraControl
import Kiosk.Ui

// What the calibration may change, and what it has to know.
CalibrationDialog {
    id: dialog

    readonly property var options: calibration.options
    readonly property var speeds: [112, 115, 117]
    readonly property var speedNames: [nameOf("1/125"), nameOf("1/160"), nameOf("1/200")]

    function nameOf(speed: string): string {
        return Texts.get("calibration_speed", {
            speed: speed
        });
    }

    title: Texts.get("calibration_title")
    proceedLabel: Texts.get("calibration_start")
    onProceed: calibration.shoot()

    component Choice: SettingRow {
        id: choice

        property string name
        property bool value

        signal changed(bool value)

        SettingsSwitch {
            objectName: "calibration-" + choice.name
            value: choice.value
            onChangeAsked: value => choice.changed(value)
        }
    }
    component Limit: SettingRow {
        id: limit

        property string name
        property var codes
        property var names
        property int code

        signal changed(int code)

        DropDown {
            objectName: "calibration-" + limit.name
            implicitWidth: 140
            model: limit.names
            currentIndex: limit.codes.indexOf(limit.code)
            onActivated: index => limit.changed(limit.codes[index])
        }
    }

    AppText {
        width: parent.width
        role: AppText.Secondary
        text: Texts.get("calibration_intro")
        wrapMode: Text.Wrap
    }
    Choice {
        name: "flash"
        label: Texts.get("calibration_flash")
        subtitle: Texts.get("calibration_flash_hint")
        value: dialog.options.useFlash
        onChanged: value => dialog.calibration.options.useFlash = value
    }
    Choice {
        name: "group"
        label: Texts.get("calibration_group")
        subtitle: Texts.get(value ? "calibration_group_on" : "calibration_group_off")
        value: dialog.options.groupPriority
        onChanged: value => dialog.calibration.options.groupPriority = value
    }
    Limit {
        name: "iso"
        label: Texts.get("calibration_iso")
        codes: [104, 112, 120]
        names: ["ISO 1600", "ISO 3200", "ISO 6400"]
        code: dialog.options.isoCeiling
        onChanged: code => dialog.calibration.options.isoCeiling = code
    }
    Limit {
        name: "slowest"
        label: Texts.get("calibration_slowest")
        codes: dialog.speeds
        names: dialog.speedNames
        code: dialog.options.slowestShutter
        onChanged: code => dialog.calibration.options.slowestShutter = code
    }
    Limit {
        name: "sync"
        visible: dialog.options.useFlash
        label: Texts.get("calibration_sync")
        codes: dialog.speeds
        names: dialog.speedNames
        code: dialog.options.flashSync
        onChanged: code => dialog.calibration.options.flashSync = code
    }
    AppText {
        width: parent.width
        role: AppText.Small
        text: Texts.get("calibration_limits_hint")
        wrapMode: Text.Wrap
    }
    Choice {
        name: "awb"
        label: Texts.get("calibration_awb")
        subtitle: Texts.get("calibration_awb_hint")
        value: dialog.options.autoWhiteBalance
        onChanged: value => dialog.calibration.options.autoWhiteBalance = value
    }
    Choice {
        name: "film"
        visible: dialog.calibration.filmActive
        label: Texts.get("calibration_film")
        subtitle: Texts.get("calibration_film_hint")
        value: dialog.options.keepFilm
        onChanged: value => dialog.calibration.options.keepFilm = value
    }
    Choice {
        name: "card"
        label: Texts.get("calibration_card")
        subtitle: Texts.get("calibration_card_hint")
        value: dialog.options.greyCard
        onChanged: value => dialog.calibration.options.greyCard = value
    }
}
