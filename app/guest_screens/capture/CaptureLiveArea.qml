import QtQuick
import Kiosk.Cameras
import Kiosk.GuestScreens
import Kiosk.Ui

// The guests' mirror, with all that is told to them while they look at it.
Rectangle {
    id: area

    required property CaptureScreenModel model
    required property bool whole // nothing is cropped
    property bool templateShown: false // in place of the live picture

    readonly property bool hasCamera: model.cameraId !== ""
    readonly property var outlines: model.cropGuide.outlines(picture.pictureRect)
    readonly property bool showsCrop: !whole && !model.tools.recording.chosen && outlines.length > 0 // it is the photo's

    signal leave

    color: "black"
    clip: true

    LiveCameraView {
        id: picture

        anchors.fill: parent
        visible: area.hasCamera && !area.templateShown
        frozen: area.model.shooting
        cameras: area.model.cameras
        cameraId: area.model.cameraId
        mirrored: area.model.mirrored
        filtered: true
        fit: area.whole ? Image.PreserveAspectFit : Image.PreserveAspectCrop

        SlotFramingOverlay {
            id: frame

            anchors.fill: parent
            visible: area.showsCrop
            slotRects: area.outlines
        }
    }
    TemplatePreviewLayer {
        anchors.fill: parent
        anchors.margins: 12
        visible: area.templateShown
        model: area.model
    }
    CropCaption {
        visible: area.showsCrop && area.hasCamera && !area.model.shooting
        guide: area.model.cropGuide
        shot: area.model.shot
        cutOff: guide.isCutOff(picture.pictureRect, Qt.size(frame.width, frame.height))
    }
    BusySpinner {
        anchors.centerIn: parent
        visible: area.model.searching
        size: 56
        color: Theme.gold
    }
    NoCamera {
        anchors.centerIn: parent
        visible: !area.model.searching && !area.hasCamera
        onSearch: area.model.searchCameras()
        onLeave: area.leave()
    }
    CaptureError {
        anchors.horizontalCenter: parent.horizontalCenter
        y: area.whole ? 24 : 72
        visible: text !== "" && !area.model.busy && area.hasCamera && !area.templateShown
        text: area.model.error ? Texts.get(area.model.error) : ""
    }
    RecordingBadge {
        anchors.horizontalCenter: parent.horizontalCenter
        y: area.whole || area.width >= 900 ? 16 : 72 // below the bar, if that leaves no room
        visible: area.model.tools.recording.recording
        time: area.model.tools.recording.time
    }
    CountdownNumber {
        anchors.centerIn: parent
        seconds: area.model.countdown
        size: Math.max(92, 0.3 * Math.min(area.width, area.height))
    }
    Rectangle { // rounds the corners beside the panel
        anchors.fill: parent
        anchors.margins: -Theme.cardRadius
        visible: area.whole
        radius: 2 * Theme.cardRadius
        color: "transparent"
        border.width: Theme.cardRadius
        border.color: Theme.page
    }
    ShootingVeil {
        anchors.fill: parent
        visible: area.model.shooting
        overPicture: picture.hasPicture || area.templateShown
        shot: area.model.shot
        total: area.model.photos.length
        animation: area.model.tools.waitAnimation
    }
}
