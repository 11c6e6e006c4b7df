import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// A job in the list.
T.AbstractButton {
    id: row

    required property int index
    required property string recordKey
    required property string title
    required property string assignment
    required property string details
    required property string status // a text's key
    required property bool good
    required property url thumbnail
    required property bool ticked
    required property bool selected
    property bool canTick: false

    signal tickAsked

    objectName: "print-task-row-" + index
    implicitHeight: content.implicitHeight + 16
    text: title

    background: Rectangle {
        radius: Theme.radius
        color: row.selected || row.down ? Theme.brandTint : Theme.surface
        border.color: row.selected || row.visualFocus ? Theme.brand : Theme.outline
    }

    RowLayout {
        id: content

        anchors.verticalCenter: parent.verticalCenter
        x: 8
        width: parent.width - 16
        spacing: 10

        CheckOption {
            objectName: "print-task-tick-" + row.index
            visible: row.canTick
            Layout.preferredWidth: 30
            checked: row.ticked
            onToggled: {
                row.tickAsked();
                checked = Qt.binding(() => row.ticked);
            }
        }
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
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: row.title
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                visible: text !== ""
                role: AppText.Small
                color: Theme.brand
                text: row.assignment
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: row.details
                elide: Text.ElideRight
            }
        }
        AppText {
            role: AppText.Small
            text: Texts.get(row.status)
            color: row.good ? Theme.success : Theme.brand
        }
    }
}
