import QtQuick

// A tap that stops a list while it flies opens nothing that lies below. Lists with a ScrollHandle have it from there.
MouseArea {
    required property Flickable list

    parent: list
    anchors.fill: parent
    visible: (list?.flicking ?? false) || pressed
}
