import QtQuick
import Kiosk.Ui

// One of the maker's little animations, which pops in each time it is shown. Without one it takes no room.
Loader {
    id: loader

    property string source
    property int size

    active: visible && source !== ""
    sourceComponent: PopInEntrance {
        AnimatedImage {
            width: status === AnimatedImage.Ready ? loader.size : 0
            height: width
            source: loader.source
            fillMode: Image.PreserveAspectFit
        }
    }
}
