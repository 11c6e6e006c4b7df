import QtQuick

// Its content fades in and grows a little past its size, once, when it is first shown.
Item {
    id: entrance

    default property alias content: inner.data
    property real progress
    property real growth

    implicitWidth: inner.childrenRect.width
    implicitHeight: inner.childrenRect.height

    Item {
        id: inner

        anchors.fill: parent
        opacity: Math.min(1, entrance.progress)
        scale: 0.62 + 0.38 * Math.min(1.15, entrance.growth)
    }
    NumberAnimation on progress {
        from: 0
        to: 1
        duration: 460
        easing.type: Easing.OutCubic
    }
    NumberAnimation on growth {
        from: 0
        to: 1
        duration: 460
        easing.type: Easing.OutElastic
        easing.period: 0.4
    }
}
