import QtQuick

// Shows only the part of its content that lies right of a divider at `fraction` of the width.
Item {
    id: clip

    property real fraction: 0.5
    default property alias content: inner.data

    Item {
        x: clip.fraction * clip.width
        width: clip.width - x
        height: clip.height
        clip: true

        Item {
            id: inner

            x: -parent.x
            width: clip.width
            height: clip.height
        }
    }
}
