import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

Item {
    id: row

    required property int index
    required property string jobId
    required property string recordKey
    required property string title
    required property string assignment
    required property string details
    required property string message
    required property string status // a text's key, as is the next one
    required property string reprint
    required property bool good
    required property url thumbnail
    required property bool canCancel
    required property bool canReprint

    signal reprintAsked
    signal cancelAsked
    signal removalAsked

    implicitHeight: content.implicitHeight + 20

    RowLayout {
        id: content

        anchors.verticalCenter: parent.verticalCenter
        width: parent.width
        spacing: 14

        Rectangle {
            Layout.preferredWidth: 48
            Layout.preferredHeight: 48
            radius: 5
            color: Theme.track

            Icon {
                anchors.centerIn: parent
                visible: picture.status !== Image.Ready
                name: "image"
                color: Theme.textMuted
            }
            Image {
                id: picture

                anchors.fill: parent
                asynchronous: true
                fillMode: Image.PreserveAspectCrop
                source: row.thumbnail
                sourceSize.width: 96
            }
        }
        ColumnLayout {
            Layout.fillWidth: true
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Strong
                text: row.title
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: row.assignment
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: row.details
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                visible: text !== ""
                role: AppText.Label
                text: row.message
                color: Theme.danger
                wrapMode: Text.Wrap
            }
        }
        StatusPill {
            text: Texts.get(row.status)
            colour: row.good ? Theme.success : Theme.brand
        }
        AppButton {
            objectName: "reprintJob" + row.index
            visible: row.reprint !== ""
            enabled: row.canReprint
            kind: AppButton.Outlined
            text: row.reprint && Texts.get(row.reprint)
            onClicked: row.reprintAsked()
        }
        AppButton {
            objectName: "cancelJob" + row.index
            visible: row.canCancel
            kind: AppButton.Plain
            text: Texts.get("print_cancel")
            onClicked: row.cancelAsked()
        }
        AppButton {
            objectName: "removeJob" + row.index
            visible: !row.canCancel
            kind: AppButton.Plain
            text: Texts.get("print_remove")
            onClicked: row.removalAsked()
        }
    }
    Rectangle {
        anchors.bottom: parent.bottom
        width: parent.width
        height: 1
        color: Theme.outline
    }
}
