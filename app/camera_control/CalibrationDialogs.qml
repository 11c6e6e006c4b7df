import QtQuick
import Kiosk.CameraControl

// The three questions of a calibration, one after the other.
Item {
    id: dialogs

    required property SceneCalibration calibration
    property real zoom: 1 // the page's own

    CalibrationOptionsDialog {
        calibration: dialogs.calibration
        zoom: dialogs.zoom
        visible: dialogs.calibration.stage === SceneCalibration.Options
    }
    MeteringRegionDialog {
        calibration: dialogs.calibration
        zoom: dialogs.zoom
        visible: dialogs.calibration.stage === SceneCalibration.Region
    }
    CalibrationAdviceDialog {
        calibration: dialogs.calibration
        zoom: dialogs.zoom
        visible: dialogs.calibration.stage === SceneCalibration.Advice
    }
}
