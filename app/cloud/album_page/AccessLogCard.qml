import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// What phones have fetched, newest first.
SectionCard {
    id: card

    required property var visits

    icon: "cellphone"
    title: Texts.get("album_log")
    subtitle: Texts.get("album_log_count", {
        count: card.visits.length
    })

    AppText {
        objectName: "noVisits"
        Layout.fillWidth: true
        visible: card.visits.length === 0
        role: AppText.Secondary
        text: Texts.get("album_log_empty")
        horizontalAlignment: Text.AlignHCenter
    }
    ListView {
        id: list

        Layout.fillWidth: true
        visible: count > 0
        implicitHeight: Math.min(contentHeight, 360)
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollHandle {}
        model: card.visits.length
        delegate: RowLayout {
            id: visit

            required property int index
            readonly property var shown: card.visits[index]

            width: list.width - 12
            height: 36
            spacing: 12

            AppText {
                Layout.preferredWidth: 130
                role: AppText.Label
                text: visit.shown?.client ?? ""
                elide: Text.ElideMiddle
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Secondary
                text: visit.shown?.text ?? ""
                elide: Text.ElideRight
            }
            AppText {
                role: AppText.Secondary
                text: visit.shown?.time ?? ""
            }
        }
    }
}
