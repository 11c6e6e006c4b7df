import QtQuick
import Kiosk.CameraControl

// The three questions of a calibration, one after the other.
Item {
    id: dialogs

    required property SceneCalibration calibration
    property real zoom: 1 // the page's own

    Loader {
        active: dialogs.calibration.stage === SceneCalibration.Options
        sourceComponent: CalibrationOptionsDialog {
            calibration: dialogs.calibration
            zoom: dialogs.zoom
            visible: true
        }
    }
    Loader {
        active: dialogs.calibration.stage === SceneCalibration.Region
        sourceComponent: MeteringRegionDialog {
            calibration: dialogs.calibration
            zoom: dialogs.zoom
            visible: true
        }
    }
    Loader {
        active: dialogs.calibration.stage === SceneCalibration.Advice
        sourceComponent: CalibrationAdviceDialog {
            calibration: dialogs.calibration
            zoom: dialogs.zoom
            visible: true
        }
    }
}
