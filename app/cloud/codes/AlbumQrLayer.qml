import QtQuick
import Kiosk.Cloud

// Above all pages: the code, while it is shown.
Loader {
    id: layer

    required property AlbumQrModel model

    active: model.shown
    sourceComponent: AlbumQrDialog {
        model: layer.model
    }
}
