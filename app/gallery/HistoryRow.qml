import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// One event of the history.
Rectangle {
    id: row

    required property string name
    required property string subtitle
    required property string design
    required property int designCount
    required property string time
    required property string status
    required property int shots
    required property int prints

    readonly property color colour: status === "running" ? Theme.brand : Theme.success
    readonly property bool wide: width >= 700

    signal galleryAsked

    implicitHeight: column.implicitHeight + 32
    color: "transparent" // it lies on its list's card

    component Count: Rectangle {
        id: count

        property int figure
        property string caption

        Layout.preferredWidth: 64
        Layout.preferredHeight: 48
        radius: Theme.radius
        color: Theme.successTint

        Column {
            anchors.centerIn: parent

            AppText {
                anchors.horizontalCenter: parent.horizontalCenter
                role: AppText.Strong
                text: count.figure
            }
            AppText {
                anchors.horizontalCenter: parent.horizontalCenter
                role: AppText.Small
                text: count.caption
            }
        }
    }

    Line {
        x: 20
        anchors.bottom: parent.bottom
        width: parent.width - 40
    }
    RowLayout {
        anchors.fill: parent
        anchors.margins: 16
        anchors.leftMargin: 20
        anchors.rightMargin: 20
        spacing: 16

        Rectangle {
            Layout.preferredWidth: 44
            Layout.preferredHeight: 44
            visible: row.wide
            radius: 10
            color: row.colour

            Icon {
                anchors.centerIn: parent
                name: row.status === "running" ? "calendar-check" : row.status === "completed" ? "calendar-text" : "calendar-remove"
                size: 22
                color: "white"
            }
        }
        Column {
            id: column

            Layout.fillWidth: true
            spacing: 2

            AppText {
                width: parent.width
                role: AppText.Strong
                text: row.name
                elide: Text.ElideRight
            }
            AppText {
                width: parent.width
                visible: text !== ""
                role: AppText.Secondary
                text: row.subtitle
                elide: Text.ElideRight
            }
            AppText {
                width: parent.width
                role: AppText.Small
                text: (row.design || (row.designCount > 0 ? Texts.get("history_designs", {
                    count: row.designCount
                }) : Texts.get("history_no_design"))) + " · " + row.time
                elide: Text.ElideRight
            }
        }
        Count {
            figure: row.shots
            caption: Texts.get("home_sessions_en")
        }
        Count {
            figure: row.prints
            caption: Texts.get("home_prints_en")
        }
        StatusPill {
            visible: row.wide
            colour: row.colour
            text: Texts.get("status_" + row.status)
        }
        AppButton {
            objectName: "historyGallery-" + row.name
            kind: AppButton.Plain
            icon.name: "chevron-right"
            text: row.wide ? Texts.get("history_gallery") : ""
            onClicked: row.galleryAsked()
        }
    }
}
