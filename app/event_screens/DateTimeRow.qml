import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// A point in time, or none yet; a tap lets it be chosen.
T.AbstractButton {
    id: row

    property date value

    readonly property bool isSet: !isNaN(value.getTime())

    signal chosen(date time)

    Layout.fillWidth: true
    implicitHeight: 48
    leftPadding: 12
    rightPadding: 8
    onClicked: (dialog.make() as DateTimeDialog).ask(isSet ? value : new Date())

    background: Rectangle {
        radius: 10
        color: row.down ? Theme.page : Theme.surface
        border.width: row.visualFocus ? 2 : 1
        border.color: row.visualFocus ? Theme.brand : Theme.outline
    }
    contentItem: RowLayout {
        spacing: 6

        Icon {
            name: "calendar-clock"
            color: Theme.brand
        }
        AppText {
            role: AppText.Secondary
            text: row.text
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

    DialogOnDemand { // its calendar and clock have more parts than the rest of the editor
        id: dialog

        sourceComponent: DateTimeDialog {
            onChosen: time => row.chosen(time)
        }
    }
}
