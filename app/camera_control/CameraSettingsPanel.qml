import QtQuick
import QtQuick.Layouts
import Kiosk.CameraControl
import Kiosk.Ui

// Floats over a page with a live picture, at its right edge, so that each change is seen at once.
Rectangle {
    id: panel

    required property CameraSettingsModel model
    property bool besidePanel: false // the page has a panel of its own there
    property real zoom: 1 // the page's own

    readonly property size place: parent ? Qt.size(parent.width, parent.height) : Qt.size(0, 0) // none at its end
    readonly property bool portrait: place.height > place.width
    readonly property int margin: place.width >= 900 ? 20 : 12
    readonly property int upperEdge: besidePanel ? 70 : 64
    readonly property real rightEdge: place.width - margin - (besidePanel && !portrait ? Math.min(264, Math.max(224, 0.18 * place.width)) + 22 : 0)
    readonly property real room: place.height - (besidePanel && portrait ? Math.min(480, Math.max(280, 0.32 * place.height)) + 36 : 24) - upperEdge

    signal closeAsked

    objectName: "capture-camera-settings-dialog"
    x: rightEdge - width
    y: upperEdge
    width: Math.min(rightEdge - margin, 328)
    height: Math.min(Math.min(560, Math.max(180, room)), header.height + body.contentHeight + 44)
    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    MouseArea { // nothing below it is touched
        anchors.fill: parent
    }
    RowLayout {
        id: header

        x: 16
        y: 10
        width: parent.width - 24
        spacing: 10

        Icon {
            name: "tune"
            color: Theme.brand
        }
        ColumnLayout {
            spacing: 0

            AppText {
                Layout.fillWidth: true
                role: AppText.Strong
                text: Texts.get("params_title")
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: panel.model.cameraName
                elide: Text.ElideRight
            }
        }
        AppButton {
            objectName: "camera-settings-close"
            kind: AppButton.Plain
            implicitHeight: 44
            enabled: panel.model.idle
            icon.name: "close"
            text: Texts.get("params_done")
            onClicked: panel.closeAsked()
        }
    }
    Flickable {
        id: body

        anchors.fill: parent
        anchors.topMargin: header.y + header.height + 6
        anchors.leftMargin: 16
        anchors.rightMargin: 16
        anchors.bottomMargin: 16
        contentHeight: content.implicitHeight
        boundsBehavior: Flickable.StopAtBounds
        clip: true

        Loader {
            id: content

            width: body.width
            sourceComponent: panel.model.brand ? brand : common
        }
        FlickStop {
            list: body
        }
    }
    Component {
        id: common

        CameraQuickParams {
            model: panel.model
        }
    }
    Component {
        id: brand

        BrandParams {
            model: panel.model.brand
        }
    }
    CalibrationDialogs {
        calibration: panel.model.calibration
        zoom: panel.zoom
    }
}
