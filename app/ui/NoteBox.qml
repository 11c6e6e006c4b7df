import QtQuick
import QtQuick.Layouts

// A remark that stays on the page.
Rectangle {
    id: box

    property string icon: "information-outline"
    property string text
    property bool danger: false
    default property alias actions: row.data

    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitWidth: 320
    implicitHeight: row.implicitHeight + 24
    radius: Theme.cardRadius
    color: danger ? Theme.dangerTint : Theme.brandTint

    RowLayout {
        id: row

        anchors.fill: parent
        anchors.margins: 12
        spacing: 10

        Icon {
            Layout.alignment: Qt.AlignTop
            name: box.icon
            color: box.danger ? Theme.danger : Theme.brand
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: box.text
            color: Theme.text
            wrapMode: Text.Wrap
        }
    }
}
