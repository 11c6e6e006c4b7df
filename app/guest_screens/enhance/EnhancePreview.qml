import QtQuick
import Kiosk.Ui
import Kiosk.GuestScreens

// The photo in the chosen colours: at once through their matrix, and as it will be printed a moment later.
Rectangle {
    id: panel

    required property EnhanceModel model

    readonly property var filters: model.filters
    readonly property var filter: filters.find(one => one.id === model.chosen)

    implicitHeight: 520
    radius: 20
    color: Theme.guestPage

    Rectangle {
        id: frame

        anchors.centerIn: parent
        anchors.verticalCenterOffset: -28
        width: 360
        height: 440
        radius: 12
        color: "#2A2624"
        border.width: 2
        border.color: Qt.rgba(Theme.brand.r, Theme.brand.g, Theme.brand.b, 0.3)

        Icon {
            anchors.centerIn: parent
            visible: !panel.model.picture
            name: "image"
            size: 72
            color: Theme.guestHint
        }
        ColorMatrixBox {
            anchors.fill: parent
            anchors.margins: 6
            visible: !!panel.model.picture
            colors: panel.model.colors

            PictureView {
                objectName: "enhancePicture"
                anchors.fill: parent
                fills: true
                picture: panel.model.picture
            }
        }
        BusySpinner {
            x: parent.width - width - 10
            y: 10
            visible: panel.model.rendering
            size: 16
            color: "white"
        }
    }
    Rectangle {
        x: 20
        y: parent.height - height - 20
        width: parent.width - 40
        height: 44
        radius: 10
        color: "#99000000"

        Icon {
            id: icon

            x: 12
            height: parent.height
            name: "filter-outline"
            color: "white"
        }
        AppText {
            anchors.left: icon.right
            anchors.right: strength.left
            anchors.margins: 10
            height: parent.height
            role: AppText.Label
            text: (panel.filter ? panel.filter.isCustom ? panel.filter.name : Texts.get("look_" + panel.filter.id) : panel.model.chosen) + " · " + (panel.filter?.english ?? "")
            color: "white"
            verticalAlignment: Text.AlignVCenter
            elide: Text.ElideRight
        }
        TagBadge {
            id: strength

            objectName: "enhanceStrength"
            anchors.verticalCenter: parent.verticalCenter
            x: parent.width - width - 12
            text: Math.round(panel.model.strength * 100) + "%"
            color: Theme.brand
            colour: "white"
        }
    }
}
