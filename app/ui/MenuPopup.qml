import QtQuick
import QtQuick.Templates as T

// What a control opens below itself: a few things to choose from.
T.Popup {
    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    scale: Theme.pageScale
    transformOrigin: T.Popup.TopLeft
    padding: 4
    margins: 8

    background: Rectangle {
        radius: 10
        color: Theme.surface
        border.color: Theme.outline
    }
}
