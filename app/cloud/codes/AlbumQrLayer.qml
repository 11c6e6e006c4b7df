import QtQuick
import Kiosk.Cloud

// Above all pages: the code, while it is shown.
Loader {
    id: codes

    required property AlbumQrModel model

    active: model.shown
    sourceComponent: AlbumQrDialog {
        model: codes.model
    }
}
