import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// One photo that was printed before.
Rectangle {
    id: row

    required property int index
    required property string photo
    required property string number
    required property string eventName
    required property string design
    required property string printer
    required property int total
    required property url thumbnail
    required property int readiness
    property int copies: 1

    signal asked

    implicitHeight: 84
    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    RowLayout {
        anchors.fill: parent
        anchors.margins: 8
        anchors.rightMargin: 12
        spacing: 12

        Rectangle {
            Layout.preferredWidth: 68
            Layout.preferredHeight: 68
            radius: Theme.radius
            color: Theme.track

            Image {
                anchors.fill: parent
                anchors.margins: 3
                asynchronous: true
                fillMode: Image.PreserveAspectFit
                source: row.thumbnail
                sourceSize.width: 124
                sourceSize.height: 124
            }
        }
        Column {
            Layout.fillWidth: true

            AppText {
                width: parent.width
                role: AppText.Strong
                text: row.number
                elide: Text.ElideRight
            }
            AppText {
                width: parent.width
                role: AppText.Secondary
                text: row.eventName + " · " + row.design
                elide: Text.ElideRight
            }
            AppText {
                width: parent.width
                role: AppText.Small
                text: row.printer + " · " + Texts.get("reprint_total", {
                    count: row.total
                })
                elide: Text.ElideRight
            }
        }
        AppButton {
            objectName: "print-quick-result-" + row.photo
            enabled: row.readiness === QuickReprintModel.Ready
            text: row.readiness === QuickReprintModel.Submitting ? Texts.get("reprint_submitting") : row.readiness === QuickReprintModel.Missing ? Texts.get("reprint_missing") : row.readiness === QuickReprintModel.Elsewhere ? Texts.get("reprint_elsewhere") : Texts.get("reprint_order", {
                count: row.copies
            })
            onClicked: row.asked()
        }
    }
}
