import QtQuick
import Kiosk.Cloud
import Kiosk.Ui

// Tells the operator of a new release, above the console's pages, until he looks at it or puts it off.
Item {
    id: layer

    required property UpdateModel model
    property real barBelow: 0 // the height of what it doesn't cover

    Rectangle {
        objectName: "updateNotice"
        visible: layer.model.notice !== ""
        anchors.right: parent.right
        anchors.bottom: parent.bottom
        anchors.margins: 20
        anchors.bottomMargin: 20 + layer.barBelow
        width: Math.min(row.implicitRow + 28, parent.width - 40)
        height: row.height + 16
        radius: Theme.cardRadius
        color: Theme.surface
        border.color: Theme.brand

        MouseArea {
            anchors.fill: parent // the page below isn't meant
        }
        WrappingRow {
            id: row

            readonly property real implicitRow: word.implicitWidth + later.width + view.width + 2 * spacing

            x: 14
            y: 8
            width: parent.width - 28

            AppText {
                id: word

                height: 42
                role: AppText.Strong
                text: layer.model.notice
                verticalAlignment: Text.AlignVCenter
            }
            AppButton {
                id: later

                objectName: "updateLater"
                implicitHeight: 42 // as its neighbours
                kind: AppButton.Plain
                text: Texts.get("update_later")
                onClicked: layer.model.putOff()
            }
            AppButton {
                id: view

                objectName: "updateView"
                text: Texts.get("update_view")
                onClicked: {
                    if (layer.model.prepareDialog())
                        window.open();
                }
            }
        }
    }
    UpdateDialog {
        id: window

        model: layer.model.dialog
    }
}
