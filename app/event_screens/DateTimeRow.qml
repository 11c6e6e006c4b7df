import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// A point in time, or none yet; a tap lets it be chosen.
Rectangle {
    id: row

    property string label
    property date value

    readonly property bool isSet: !isNaN(value.getTime())

    signal chosen(date time)

    Layout.fillWidth: true
    implicitHeight: 48
    radius: 10
    color: Theme.surface
    border.color: Theme.outline

    RowLayout {
        anchors.fill: parent
        anchors.leftMargin: 12
        anchors.rightMargin: 8
        spacing: 6

        Icon {
            name: "calendar-clock"
            color: Theme.brand
        }
        AppText {
            role: AppText.Secondary
            text: row.label + "："
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            text: row.isSet ? Qt.formatDateTime(row.value, "yyyy/MM/dd HH:mm") : Texts.get("event_time_unset")
            color: row.isSet ? Theme.text : Theme.textMuted
            elide: Text.ElideRight
        }
        Icon {
            name: "chevron-right"
            color: Theme.textMuted
        }
    }
    TapHandler {
        onTapped: dialog.ask(row.isSet ? row.value : new Date())
    }
    DateTimeDialog {
        id: dialog

        onChosen: time => row.chosen(time)
    }
}
