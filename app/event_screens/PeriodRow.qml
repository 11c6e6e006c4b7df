import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// The shown month or year between two arrows. What is put into it stands at the right end.
RowLayout {
    id: row

    property string text
    default property alias content: end.data

    signal stepped(int by)

    spacing: 4

    IconButton {
        objectName: "previousPeriod"
        icon.name: "chevron-left"
        text: Texts.get("schedule_previous")
        onClicked: row.stepped(-1)
    }
    AppText {
        objectName: "period"
        role: AppText.Section
        text: row.text
    }
    IconButton {
        objectName: "nextPeriod"
        icon.name: "chevron-right"
        text: Texts.get("schedule_next")
        onClicked: row.stepped(1)
    }
    Item {
        Layout.fillWidth: true
    }
    Row {
        id: end

        spacing: 16
    }
}
