import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// A small explanation below what it is about.
AppText {
    Layout.fillWidth: true
    role: AppText.Small
    font.pixelSize: 11
    wrapMode: Text.Wrap
}
