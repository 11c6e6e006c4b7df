import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// Text from outside, to select and copy.
TextEdit {
    Layout.fillWidth: true
    textFormat: TextEdit.PlainText
    wrapMode: TextEdit.Wrap
    readOnly: true
    selectByMouse: true
    selectionColor: Theme.brand
    font.pixelSize: 14
    color: Theme.text
}
