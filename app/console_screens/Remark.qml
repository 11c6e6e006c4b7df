import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// What a setting means, below it.
AppText {
    Layout.fillWidth: true
    role: AppText.Small
    wrapMode: Text.Wrap
}
