import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

RowLayout {
    id: header

    required property int secondsLeft
    required property bool showsReturn

    signal back

    spacing: 8

    AppButton {
        objectName: "backButton"
        implicitWidth: 64
        implicitHeight: 64
        kind: AppButton.Plain
        font.pixelSize: 28
        icon.name: "arrow-left"
        onClicked: header.back()
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Title
        text: Texts.get("compose_title")
    }
    AppText {
        objectName: "returnHint"
        visible: header.showsReturn
        font.pixelSize: 18
        color: Theme.textSecondary
        text: header.secondsLeft > 0 ? Texts.get("compose_auto_home", {
            seconds: header.secondsLeft
        }) : Texts.get("compose_manual_home")
    }
}
