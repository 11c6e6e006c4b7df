import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// The templates side by side; the one in the middle is the largest, and the chosen one once the row has come to rest.
Item {
    id: carousel

    required property var templates // TemplateChoices
    required property int selected
    property real zoom: 1

    signal select(int index)

    property bool moving: false // once the guest has touched it; until then the chosen one simply stands there

    readonly property real innerWidth: Math.max(width - 96, 0)
    readonly property real tileWidth: Math.min(Math.max(240, Math.min(480, 0.78 * height)), 0.88 * innerWidth)
    readonly property real pitch: tileWidth + 32

    function choose(index: int): void {
        moving = true;
        select(Math.max(0, Math.min(index, templates.length - 1)));
    }

    // Chooses what stands in the middle now, though the row may still move.
    function settle(): void {
        if (!list.moving)
            return;
        list.cancelFlick(); // ends the movement, and that chooses
        list.positionViewAtIndex(selected, ListView.SnapPosition);
    }

    component Arrow: IconButton {
        id: arrow

        z: 1
        anchors.verticalCenter: parent.verticalCenter
        width: 40
        height: 96
        inset: 0
        enabled: carousel.templates.length > 3
        visible: enabled
        contentItem: Icon {
            name: arrow.icon.name
            size: 32
            color: Theme.guestText
        }
        background: Rectangle {
            radius: Theme.radius
            color: Theme.guestBar
        }
    }

    Arrow {
        objectName: "previousTemplate"
        icon.name: "chevron-left"
        text: Texts.get("template_previous")
        onClicked: carousel.choose(carousel.selected - 1)
    }
    Arrow {
        objectName: "nextTemplate"
        anchors.right: parent.right
        icon.name: "chevron-right"
        text: Texts.get("template_next")
        onClicked: carousel.choose(carousel.selected + 1)
    }
    ListView {
        id: list

        anchors.fill: parent
        anchors.leftMargin: 48
        anchors.rightMargin: 48
        clip: true
        orientation: ListView.Horizontal
        spacing: 32
        model: carousel.templates
        currentIndex: carousel.selected
        highlightRangeMode: ListView.StrictlyEnforceRange
        preferredHighlightBegin: (width - carousel.tileWidth) / 2
        preferredHighlightEnd: preferredHighlightBegin + carousel.tileWidth
        highlightMoveDuration: carousel.moving ? 320 : 0
        snapMode: ListView.SnapToItem
        onMovementEnded: carousel.choose(currentIndex)
        onModelChanged: { // a template may come at any time, and has the list begin at its first one again
            currentIndex = Qt.binding(() => carousel.selected);
            positionViewAtIndex(currentIndex, ListView.SnapPosition);
        }

        delegate: Item {
            id: place

            required property var modelData
            required property int index

            readonly property real distance: Math.abs(x + width / 2 - list.contentX - list.width / 2) / (2.5 * carousel.pitch)

            width: carousel.tileWidth
            height: list.height

            TemplateTile {
                readonly property real largest: 1.08

                objectName: "template-" + place.modelData.id
                anchors.centerIn: parent
                width: parent.width * largest
                height: (parent.height - 2 * Math.max(18, Math.min(32, 0.05 * parent.height))) * largest
                scale: 1 - 0.3 / largest * Math.min(place.distance, 1) // never above 1, which would blur the chosen one
                preview: place.modelData.preview
                name: place.modelData.name
                photos: place.modelData.photos
                zoom: carousel.zoom * largest
                selected: place.index === carousel.selected
                onTapped: carousel.choose(place.index)
            }
        }
    }
    Rectangle { // tells that there are more, and how far the guest is
        id: track

        anchors.horizontalCenter: parent.horizontalCenter
        y: parent.height + 4 * carousel.zoom
        width: 240 * carousel.zoom
        height: 4
        radius: 2
        visible: carousel.templates.length > 3
        color: "#40FFFFFF"

        Rectangle {
            x: (list.contentX + list.preferredHighlightBegin) / carousel.pitch * width
            width: track.width / carousel.templates.length
            height: parent.height
            radius: 2
            color: Theme.guestText
        }
    }
}
