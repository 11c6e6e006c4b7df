import QtQuick

// Shows what it contains through a colour matrix (see ColorMatrixEffect), or unchanged without one.
Item {
    id: box

    property var colors: null
    default property alias content: inner.data

    Item {
        id: inner

        anchors.fill: parent
        layer.enabled: box.colors !== null
        layer.effect: ColorMatrixEffect {
            colors: box.colors
        }
    }
}
